// The screen's brightness while the app is in front, from 0 to 1.

export {
  getBrightnessAsync as getScreenBrightness,
  setBrightnessAsync as setScreenBrightness,
} from "expo-brightness";
