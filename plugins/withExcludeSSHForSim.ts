// The SSH library does not support the iOS simulator, so Swift code that uses it is wrapped in `#if !NO_SSH`.

import { type ConfigPlugin, withXcodeProject } from "expo/config-plugins";

const setting = '"SWIFT_ACTIVE_COMPILATION_CONDITIONS[sdk=iphonesimulator*]"';

const withExcludeSSHForSim: ConfigPlugin = (config) =>
  withXcodeProject(config, (file) => {
    const builds: Record<string, { buildSettings?: Record<string, string> } | string> =
      file.modResults.pbxXCBuildConfigurationSection();
    for (const build of Object.values(builds)) {
      if (typeof build === "object" && build.buildSettings?.PRODUCT_NAME) {
        build.buildSettings[setting] = '"$(inherited) NO_SSH"';
      }
    }
    return file;
  });

export default withExcludeSSHForSim;
