// Checks the commands that `npm run android` and `npm run ios` run, in a temporary project with fake tools that only
// print their arguments.

import { spawnSync } from "node:child_process";
import { copyFileSync, existsSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, expect, it } from "vitest";
import { androidTools } from "./androidStudio.mjs";

const project = mkdtempSync(join(tmpdir(), "veldo-phone-"));
const tools = join(project, "tools");
for (const folder of ["scripts", "tools"]) mkdirSync(join(project, folder));
// The copies take the folder above their own as the project, so stamps and deletions stay inside
// the temporary one.
for (const name of ["phone.mjs", "androidStudio.mjs", "prepare.mjs", "nativePackages.mjs"])
  copyFileSync(join(import.meta.dirname, name), join(project, "scripts", name));
// The steps for native projects name this file as their output; without it they would never count
// as fresh.
writeFileSync(join(project, "package.json"), "{}");
afterAll(() => rmSync(project, { recursive: true, force: true }));

/**
 * Each fake tool ends with status 0, so the search for tools counts it as installed.
 */
const addTools = (...names: string[]) => {
  for (const name of names) writeFileSync(join(tools, name), '#!/bin/sh\necho "$@"\n', { mode: 0o755 });
};

/**
 * PATH holds nothing but the fake tools, so tools installed on this computer cannot hide a missing
 * one. Node itself is started by its full path.
 */
function start(args: string, settings = {}) {
  const studio = { JAVA_HOME: "java", ANDROID_HOME: "sdk" };
  const env = { ...process.env, PATH: tools, ...studio, ...settings };
  const script = join(project, "scripts", "phone.mjs");
  const { stdout, stderr } = spawnSync(process.execPath, [script, ...args.split(" ")], {
    env,
    encoding: "utf8",
  });
  return { stdout, stderr };
}

it.skipIf(process.platform === "win32")("builds an app that stays, once the tools are there", () => {
  addTools("npm", "node", "npx");
  // These two runs must come before the compilers are added below, since fake tools are not
  // removed again.
  expect(start("ios")).toMatchObject({ stdout: "", stderr: expect.stringContaining("cmake pkg-config") });
  expect(start("android")).toMatchObject({ stdout: "", stderr: expect.stringContaining("gcc pkg-config") });
  addTools("cc", "cmake", "pkg-config");
  expect(start("android").stdout).toBe("expo run:android --variant release --no-bundler\n");
  // An explicit variant drops all defaults, `--no-bundler` included, because a debug build needs
  // the bundler.
  expect(start("android --variant debug").stdout).toBe("expo run:android --variant debug\n");
  expect(start("ios --device").stdout).toBe("expo run:ios --configuration Release --no-bundler --device\n");
  const bare = { JAVA_HOME: "", ANDROID_HOME: "", ANDROID_SDK_ROOT: "", HOME: project };
  expect(start("android", bare)).toMatchObject({
    stdout: "",
    stderr: expect.stringMatching("Android Studio"),
  });
});

it.skipIf(process.platform === "win32")("has the native project made anew for other settings", () => {
  addTools("npm", "node", "npx", "cmake", "pkg-config");
  const native = join(project, "ios");
  // Makes the native folder if it is absent, runs the command, and tells whether the folder
  // survived.
  const isKept = (settings: object) => {
    mkdirSync(native, { recursive: true });
    start("ios", settings);
    return existsSync(native);
  };
  // The first run matches the stamp that the test above left with its last iOS build, so the
  // folder stays. The new setting changes the fingerprint and the folder is deleted; the third run
  // matches the stamp of the second.
  expect([{}, { IOS_ICLOUD: "yes" }, { IOS_ICLOUD: "yes" }].map(isKept)).toEqual([true, false, true]);
});

it.each([
  ["darwin", "/Applications/Android Studio.app/Contents/jbr/Contents/Home", "/home/ann/Library/Android/sdk"],
  ["linux", "/home/ann/android-studio/jbr", "/home/ann/Android/Sdk"],
  ["win32", "C:/Program Files/Android/Android Studio/jbr", "/home/ann/AppData/Local/Android/Sdk"],
] as const)(
  "finds what Android Studio installs on %s, unless the environment names others",
  (platform, java, sdk) => {
    // Only the two expected paths exist here, so a search in any other place finds nothing.
    const system = { platform, home: "/home/ann", isThere: (path: string) => path === java || path === sdk };
    expect(androidTools({}, system)).toEqual({ JAVA_HOME: java, ANDROID_HOME: sdk });
    const own = { JAVA_HOME: "/java", ANDROID_SDK_ROOT: "/sdk" };
    // The SDK's folder is answered as ANDROID_HOME even if ANDROID_SDK_ROOT named it, as
    // `phone.mjs` reads only the former.
    expect(androidTools(own, system)).toEqual({ JAVA_HOME: "/java", ANDROID_HOME: "/sdk" });
    expect(androidTools({}, { ...system, isThere: () => false })).toEqual({});
  },
);
