// Declares the local network permission on iOS, and builds the local server with WebDAV support, which other devices
// use to upload books.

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
