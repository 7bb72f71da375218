// Comics and scanned books need more memory than Android gives an app at first.

import { AndroidConfig, type ConfigPlugin, withAndroidManifest } from "expo/config-plugins";

const enableLargeHeap: ConfigPlugin = (config) =>
  withAndroidManifest(config, (file) => {
    AndroidConfig.Manifest.getMainApplicationOrThrow(file.modResults).$["android:largeHeap"] = "true";
    return file;
  });

export default enableLargeHeap;
