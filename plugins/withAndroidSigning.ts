// Signs release builds with the publisher's key, which is configured in the user's Gradle properties. Without it, the
// debug key is used, and the build can be tested but not published.

import { type ConfigPlugin, withAppBuildGradle } from "expo/config-plugins";
import { replaceOnce } from "./replaceOnce";

const releaseKey = `signingConfigs {
        release {
            storeFile file(findProperty('VELDO_STORE_FILE') ?: 'debug.keystore')
            storePassword findProperty('VELDO_STORE_PASSWORD') ?: 'android'
            keyAlias findProperty('VELDO_KEY_ALIAS') ?: 'androiddebugkey'
            keyPassword findProperty('VELDO_KEY_PASSWORD') ?: 'android'
        }`;

const withAndroidSigning: ConfigPlugin = (config) =>
  withAppBuildGradle(config, (file) => {
    const withKey = replaceOnce(file.modResults.contents, "signingConfigs {", releaseKey);
    const [before, release] = withKey.split(/(?<=buildTypes \{[\s\S]*?)(?=release \{)/);
    if (!before || !release) throw new Error("The Gradle file has no release build");
    file.modResults.contents =
      before +
      replaceOnce(release, "signingConfig signingConfigs.debug", "signingConfig signingConfigs.release");
    return file;
  });

export default withAndroidSigning;
