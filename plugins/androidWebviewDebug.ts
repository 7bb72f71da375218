// Enables remote debugging of web views on Android.

import { type ConfigPlugin, withMainApplication } from "expo/config-plugins";
import { replaceOnce } from "./replaceOnce";

const androidWebviewDebug: ConfigPlugin = (config) =>
  withMainApplication(config, (file) => {
    // The replacement repeats the matched call and its line break, so the application still runs
    // it first and the new statement gets its own line.
    file.modResults.contents = replaceOnce(
      file.modResults.contents,
      "super.onCreate()\n",
      "super.onCreate()\n    android.webkit.WebView.setWebContentsDebuggingEnabled(true)\n",
    );
    return file;
  });

export default androidWebviewDebug;
