// Lets the iOS app discover SMB servers in the local network (Bonjour).

import { type ConfigPlugin, withInfoPlist } from "expo/config-plugins";

const enableIOSSMBClient: ConfigPlugin = (config) =>
  withInfoPlist(config, (file) => {
    file.modResults.NSBonjourServices = ["_smb._tcp"];
    return file;
  });

export default enableIOSSMBClient;
