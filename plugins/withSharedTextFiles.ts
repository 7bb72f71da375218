// Lets other apps share a text file with this one. The module that takes what is shared looks for no file where the type
// is plain text: it expects a passage of text there.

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
