// Makes it possible to share text files with the app on Android. For the MIME type text/plain, the sharing module
// expects a text passage and ignores files.

import { type ConfigPlugin, withMainActivity } from "expo/config-plugins";
import { replaceOnce } from "./replaceOnce";

const start = "class MainActivity : ReactActivity() {\n";

const marking = `  override fun onNewIntent(intent: android.content.Intent) {
    markTextFile(intent)
    super.onNewIntent(intent)
  }

  private fun markTextFile(intent: android.content.Intent) {
    val isText = intent.type?.startsWith("text/plain") == true
    if (isText && intent.hasExtra(android.content.Intent.EXTRA_STREAM)) {
      intent.setDataAndType(intent.data, "application/octet-stream")
    }
  }

`;

const withSharedTextFiles: ConfigPlugin = (config) =>
  withMainActivity(config, (file) => {
    const marked = replaceOnce(file.modResults.contents, start, start + marking);
    file.modResults.contents = replaceOnce(
      marked,
      "super.onCreate(null)\n",
      "markTextFile(intent)\n    super.onCreate(null)\n",
    );
    return file;
  });

export default withSharedTextFiles;
