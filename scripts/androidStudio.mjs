// Android Studio brings Java and Android's SDK, and tells nobody where: Gradle only finds what the environment names.

import { existsSync } from "node:fs";
import { homedir } from "node:os";

/** @type {Partial<Record<NodeJS.Platform, { java: string[], sdk: string[] }>>} */
const usualPlaces = {
  darwin: {
    java: [
      "/Applications/Android Studio.app/Contents/jbr/Contents/Home",
      "~/Applications/Android Studio.app/Contents/jbr/Contents/Home",
    ],
    sdk: ["~/Library/Android/sdk"],
  },
  win32: {
    java: ["C:/Program Files/Android/Android Studio/jbr"],
    sdk: ["~/AppData/Local/Android/Sdk"],
  },
  linux: {
    java: [
      "/opt/android-studio/jbr",
      "/usr/local/android-studio/jbr",
      "~/android-studio/jbr",
      "~/.local/share/JetBrains/Toolbox/apps/android-studio/jbr",
      "/snap/android-studio/current/jbr",
    ],
    sdk: ["~/Android/Sdk"],
  },
};

/**
 * The environment variables that Gradle needs; one is undefined if it is neither set nor found.
 * @param {Record<string, string | undefined>} env
 * @param {{ platform?: NodeJS.Platform, home?: string, isThere?: (path: string) => boolean }} system
 */
export function androidTools(
  env = process.env,
  { platform = process.platform, home = homedir(), isThere = existsSync } = {},
) {
  const find = (/** @type {string[] | undefined} */ places) =>
    places?.map((path) => path.replace(/^~/, () => home)).find((path) => isThere(path));
  return {
    JAVA_HOME: env.JAVA_HOME || find(usualPlaces[platform]?.java),
    ANDROID_HOME: env.ANDROID_HOME || env.ANDROID_SDK_ROOT || find(usualPlaces[platform]?.sdk),
  };
}
