// Excludes Expo's development client from all builds, even if another module depends on it.

import { type ConfigPlugin, withPodfile, withSettingsGradle } from "expo/config-plugins";
import { replaceOnce } from "./replaceOnce";

/**
 * Written as source text, because the same brackets and single quotes form a valid list in both
 * Groovy and Ruby.
 */
const modules = "['expo-dev-client', 'expo-dev-launcher', 'expo-dev-menu', 'expo-dev-menu-interface']";

const withExcludeDevClientAutolinking: ConfigPlugin = (config) => {
  const android = withSettingsGradle(config, (file) => {
    // The list is assigned above the call, so it is already set when the modules are linked.
    file.modResults.contents = replaceOnce(
      file.modResults.contents,
      "expoAutolinking.useExpoModules()",
      `expoAutolinking.exclude = ${modules}\nexpoAutolinking.useExpoModules()`,
    );
    return file;
  });
  return withPodfile(android, (file) => {
    // The line break in the searched text matches only a call without arguments; any other form
    // makes `replaceOnce` throw.
    file.modResults.contents = replaceOnce(
      file.modResults.contents,
      "use_expo_modules!\n",
      `use_expo_modules!(exclude: ${modules})\n`,
    );
    return file;
  });
};

export default withExcludeDevClientAutolinking;
