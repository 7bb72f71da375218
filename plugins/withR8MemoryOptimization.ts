// Gives Gradle more memory, which R8 needs to shrink a release build.

import { type ConfigPlugin, withGradleProperties } from "expo/config-plugins";

const key = "org.gradle.jvmargs";

const withR8MemoryOptimization: ConfigPlugin = (config) =>
  withGradleProperties(config, (file) => {
    file.modResults = [
      ...file.modResults.filter((entry) => entry.type !== "property" || entry.key !== key),
      { type: "property", key, value: "-Xmx4096m -XX:MaxMetaspaceSize=1024m" },
    ];
    return file;
  });

export default withR8MemoryOptimization;
