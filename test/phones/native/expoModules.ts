// The native halves of Expo's packages that have no double of their own: a phone on which everything is allowed and
// nothing happens by itself.

import { AppConfig } from "../../../app.config";

const done = async () => {};
const listener = () => ({ remove() {} });
const allowed = async () => ({ granted: true, status: "granted", canAskAgain: true, expires: "never" });

/** Outlives a new start of the app. */
const secrets = new Map<string, string>();

type Hear = (event: { value: object }) => void;
const sharing = new Set<Hear>();

/** One that plays goes on with what replaces its sound, and when it is only forgotten. */
class Sound extends globalThis.expo.SharedObject {
  static readonly heard = new Set<Sound>();
  play() {
    Sound.heard.add(this);
  }
  pause() {
    Sound.heard.delete(this);
  }
  replace() {}
  remove() {}
  async seekTo() {}
  setPlaybackRate() {}
  setActiveForLockScreen() {}
  clearLockScreenControls() {}
}
class Recorder extends globalThis.expo.SharedObject {
  async prepareToRecordAsync() {}
}
class Playlist extends globalThis.expo.SharedObject {
  add() {}
  insert() {}
}

export const expoModules = {
  ExpoApplication: { applicationId: "com.veldoreader.app" },
  ExpoAudio: {
    AudioPlayer: Sound,
    AudioRecorder: Recorder,
    AudioPlaylist: Playlist,
    AudioStream: class extends globalThis.expo.SharedObject {},
    setAudioModeAsync: done,
    requestNotificationPermissionsAsync: allowed,
  },
  ExpoBattery: {
    getBatteryLevelAsync: async () => 0.8,
    getBatteryStateAsync: async () => 1,
    isLowPowerModeEnabledAsync: async () => false,
    isBatteryOptimizationEnabledAsync: async () => false,
    addListener: listener,
  },
  ExpoBrightness: { getBrightnessAsync: async () => 0.5, setBrightnessAsync: done },
  ExponentConstants: { manifest: AppConfig, executionEnvironment: "bare" },
  ExpoDevice: { osName: "Phone", osVersion: "1", modelName: "Test", brand: "Test", deviceType: 1 },
  ExpoDocumentPicker: { getDocumentAsync: async () => ({ canceled: true, assets: null }) },
  ExpoImageManipulator: { manipulate: () => null },
  ExponentImagePicker: { launchImageLibraryAsync: async () => ({ canceled: true, assets: null }) },
  ExpoInAppUpdates: { checkForUpdate: async () => ({ updateAvailable: false }), addListener: listener },
  ExpoShareIntentModule: {
    /** Another app shares files with this one. */
    share(files: { path: string; fileName: string; mimeType: string }[]) {
      for (const hear of sharing) hear({ value: { files } });
    },
    getShareIntent: done,
    clearShareIntent: done,
    addListener(name: string, hear: Hear) {
      if (name === "onChange") sharing.add(hear);
      return { remove: () => sharing.delete(hear) };
    },
  },
  ExpoIntentLauncher: { startActivity: done },
  ExpoKeepAwake: { activate: done, deactivate: done },
  ExpoMediaLibraryNext: {
    Asset: class {},
    Album: class {},
    Query: class {},
    requestPermissionsAsync: allowed,
  },
  ExpoScreenOrientation: {
    lockAsync: done,
    unlockAsync: done,
    getOrientationAsync: async () => 1,
    addListener: listener,
  },
  ExpoSecureStore: {
    getValueWithKeyAsync: async (name: string) => secrets.get(name) ?? null,
    setValueWithKeyAsync: async (value: string, name: string) => void secrets.set(name, value),
    deleteValueWithKeyAsync: async (name: string) => void secrets.delete(name),
  },
  ExpoSharing: { shareAsync: done },
  ExpoSpeech: {
    said: [] as string[],
    async speak(_id: string, text: string, { voice }: { voice?: string }) {
      if (voice && process.env.EXPO_OS === "ios") throw new Error(`Invalid voice: ${voice}`);
      expoModules.ExpoSpeech.said.push(text);
    },
    isSpeaking: async () => expoModules.ExpoSpeech.said.length > 0,
    stop: done,
    getVoices: async () => [],
    maxSpeechInputLength: 4_000,
    addListener: listener,
  },
  ExpoSplashScreen: { preventAutoHideAsync: async () => true, hideAsync: done, hide() {}, setOptions() {} },
  ExpoStoreReview: { isAvailableAsync: async () => false, requestReview: done },
  ExpoNetwork: { getIpAddressAsync: async () => "192.0.2.1", addListener: listener },
  ExpoAppleAuthentication: { isAvailableAsync: async () => false },
  ImageColors: { getColors: async () => ({ platform: "android", average: "#ffffff", dominant: "#000000" }) },
  ExpoWebBrowser: { openBrowserAsync: done, openAuthSessionAsync: done, dismissBrowser: done },
  ExpoAlternateAppIcons: {
    supportsAlternateIcons: true,
    getAppIconName: () => null,
    setAlternateAppIcon: done,
  },
};
