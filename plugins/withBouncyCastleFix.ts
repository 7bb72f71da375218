// Several libraries include the Bouncy Castle classes for different Java versions. Android builds fail on duplicate
// classes, so only the newest version is kept.

import { type ConfigPlugin, withAppBuildGradle } from "expo/config-plugins";

const exclusions = `
configurations.configureEach {
    exclude group: 'org.bouncycastle', module: 'bcprov-jdk15on'
    exclude group: 'org.bouncycastle', module: 'bcprov-jdk15to18'
}
`;

const withBouncyCastleFix: ConfigPlugin = (config) =>
  withAppBuildGradle(config, (file) => {
    file.modResults.contents += exclusions;
    return file;
  });

export default withBouncyCastleFix;
