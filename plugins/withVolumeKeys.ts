// Lets the Android app turn pages with the volume keys: passes them to `modules/volume-keys`.

import { type ConfigPlugin, withMainActivity } from "expo/config-plugins";
import { replaceOnce } from "./replaceOnce";

const start = "class MainActivity : ReactActivity() {\n";

const passing = `  override fun dispatchKeyEvent(event: android.view.KeyEvent): Boolean =
    com.veldoreader.volumekeys.VolumeKeysModule.take(event) || super.dispatchKeyEvent(event)

`;

const withVolumeKeys: ConfigPlugin = (config) =>
  withMainActivity(config, (file) => {
    file.modResults.contents = replaceOnce(file.modResults.contents, start, start + passing);
    return file;
  });

export default withVolumeKeys;
