// iOS asks before an app may reach servers in the user's own network. And the app's own server takes books from other
// devices by WebDAV, which has to be built into it.

import { type ConfigPlugin, withInfoPlist, withPodfile } from "expo/config-plugins";

const enableIOSWebDav: ConfigPlugin = (config) => {
  const asking = withInfoPlist(config, (file) => {
    file.modResults.NSLocalNetworkUsageDescription = "To reach your drives and book servers in this network";
    return file;
  });
  return withPodfile(asking, (file) => {
    file.modResults.contents = `ENV['RN_STATIC_SERVER_WEBDAV'] = '1'\n${file.modResults.contents}`;
    return file;
  });
};

export default enableIOSWebDav;
