// Lets the app find the SMB drives that announce themselves in the user's network.

import { type ConfigPlugin, withInfoPlist } from "expo/config-plugins";

const enableIOSSMBClient: ConfigPlugin = (config) =>
  withInfoPlist(config, (file) => {
    file.modResults.NSBonjourServices = ["_smb._tcp"];
    return file;
  });

export default enableIOSSMBClient;
