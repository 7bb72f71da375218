// iOS asks before an app may reach servers in the user's own network.

import { type ConfigPlugin, withInfoPlist } from "expo/config-plugins";

const enableIOSWebDav: ConfigPlugin = (config) =>
  withInfoPlist(config, (file) => {
    file.modResults.NSLocalNetworkUsageDescription = "To reach your drives and book servers in this network";
    return file;
  });

export default enableIOSWebDav;
