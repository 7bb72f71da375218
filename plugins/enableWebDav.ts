// Allows plain HTTP and user-installed certificates on Android, because private WebDAV servers often need them. It also
// builds the local server with WebDAV support, which other devices use to upload books.

import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import {
  AndroidConfig,
  type ConfigPlugin,
  withAndroidManifest,
  withDangerousMod,
  withGradleProperties,
} from "expo/config-plugins";

const rules = `<?xml version="1.0" encoding="utf-8"?>
<network-security-config>
  <base-config cleartextTrafficPermitted="true">
    <trust-anchors>
      <certificates src="system" />
      <certificates src="user" />
    </trust-anchors>
  </base-config>
</network-security-config>
`;

const enableWebDav: ConfigPlugin = (config) => {
  const named = withAndroidManifest(config, (file) => {
    const application = AndroidConfig.Manifest.getMainApplicationOrThrow(file.modResults);
    application.$["android:networkSecurityConfig"] = "@xml/network_security_config";
    return file;
  });
  const serving = withGradleProperties(named, (file) => {
    file.modResults.push({ type: "property", key: "ReactNativeStaticServer_webdav", value: "true" });
    return file;
  });
  return withDangerousMod(serving, [
    "android",
    (project) => {
      const folder = join(project.modRequest.platformProjectRoot, "app/src/main/res/xml");
      mkdirSync(folder, { recursive: true });
      writeFileSync(join(folder, "network_security_config.xml"), rules);
      return project;
    },
  ]);
};

export default enableWebDav;
