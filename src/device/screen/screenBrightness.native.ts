// The screen's brightness while the app is in front, from 0 to 1.

import { restoreSystemBrightnessAsync, setBrightnessAsync } from "expo-brightness";
import { Platform } from "react-native";

export {
  getBrightnessAsync as getScreenBrightness,
  setBrightnessAsync as setScreenBrightness,
} from "expo-brightness";

/** Android lets the app have a brightness of its own. On an iPhone it is the phone's, which has to be set again. */
export const restoreScreenBrightness = (original: number): Promise<void> =>
  Platform.OS === "android" ? restoreSystemBrightnessAsync() : setBrightnessAsync(original);
