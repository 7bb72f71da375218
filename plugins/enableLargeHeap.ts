// Requests a larger heap on Android, for comics and scanned books.

import { AndroidConfig, type ConfigPlugin, withAndroidManifest } from "expo/config-plugins";

const enableLargeHeap: ConfigPlugin = (config) =>
  withAndroidManifest(config, (file) => {
    AndroidConfig.Manifest.getMainApplicationOrThrow(file.modResults).$["android:largeHeap"] = "true";
    return file;
  });

export default enableLargeHeap;
