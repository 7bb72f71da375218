// The screen's brightness while the app is in front, from 0 to 1.

import { getBrightnessAsync, restoreSystemBrightnessAsync, setBrightnessAsync } from "expo-brightness";
import { Platform } from "react-native";

export { setBrightnessAsync as setScreenBrightness } from "expo-brightness";

/** Some Android phones don't tell it. There the value does not matter: the system restores its own. */
export const getScreenBrightness = (): Promise<number> =>
  getBrightnessAsync().catch((error) => {
    if (Platform.OS !== "android") throw error;
    return 0.5;
  });

/** Android lets the app have a brightness of its own. On an iPhone it is the phone's, which has to be set again. */
export const restoreScreenBrightness = (original: number): Promise<void> =>
  Platform.OS === "android" ? restoreSystemBrightnessAsync() : setBrightnessAsync(original);
