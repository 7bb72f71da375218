// Several libraries bring the same cryptographic classes, in packages for different Java versions. Android builds no app
// with a class in it twice: the newest package stays.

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
