// Fakes for the native modules of all other Expo packages: all permissions are granted, and no events occur by
// themselves.

import { randomUUID } from "node:crypto";
import { mkdirSync, writeFileSync } from "node:fs";
import { dirname, extname, join } from "node:path";
import { pathToFileURL } from "node:url";
import { AppConfig } from "../../../app.config";

/**
 * Stands for native calls whose result no one needs: the promise is fulfilled with undefined and
 * nothing happens.
 */
const done = async () => {};
/**
 * Accepts a subscription without keeping it, so its listener is not called. The result still needs
 * remove, since callers end their subscriptions with it.
 */
const listener = () => ({ remove() {} });
/**
 * Answers in the form of Expo's permission responses, so code that checks either granted or status
 * goes on.
 */
const allowed = async () => ({ granted: true, status: "granted", canAskAgain: true, expires: "never" });

/** A module that only tells one kind of event. */
const teller = <Event>() => ({
  hearing: new Set<(event: Event) => void>(),
  // Keeps the listener in hearing, whatever the event's name, so that a test can call it directly.
  // An empty set afterwards proves that the subscription was removed.
  addListener(_name: string, hear: (event: Event) => void) {
    this.hearing.add(hear);
    return { remove: () => this.hearing.delete(hear) };
  },
});

/** Survives a restart of the app. */
const secrets = new Map<string, string>();

type Hear = (event: { value: object | string }) => void;
/**
 * The listeners that share calls. It lies outside of the module object because both share and
 * addListener need it.
 */
const sharing = new Set<Hear>();

/**
 * Writes a file below the phone's folder, creates the folders in between and returns the path on
 * the disk. A file that is already at that place is overwritten.
 */
function lay(content: string | Uint8Array, ...place: string[]): string {
  const path = join(globalThis.phoneFolder ?? "", ...place);
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(path, content);
  return path;
}

/**
 * Lays each file under a random name that keeps only the extension, so "A.epub" is reported with a
 * path ending in ".epub" and its real name in fileName. The report is a JSON text here, while
 * Android's is an object.
 */
function sharedOnIOS(files: Record<string, string | Uint8Array>): string {
  const told = Object.entries(files).map(([fileName, content]) => {
    const place = `${randomUUID()}${extname(fileName)}`;
    const path = pathToFileURL(lay(content, "Shared", "AppGroup", place)).href;
    return { path, fileName, mimeType: "" };
  });
  return JSON.stringify({ files: told, type: "file" });
}

/**
 * Each file exists twice: as the other app's file behind the content address, and as a temporary
 * copy in the cache under its own name. An import has to deal with both.
 */
const sharedOnAndroid = (files: Record<string, string | Uint8Array>) => ({
  files: Object.entries(files).map(([fileName, content]) => ({
    contentUri: givenByOther(fileName, content),
    filePath: lay(content, "cache", fileName),
    fileName,
    mimeType: "application/octet-stream",
  })),
});

/** The content URI with which Android passes on another app's file. */
export function givenByOther(fileName: string, content: string | Uint8Array): string {
  // The dashes are removed because the fake file system recognises these addresses by an id of
  // word characters only.
  const id = randomUUID().replaceAll("-", "");
  // The id is the name of a folder that holds this single file. That is how the file's name can be
  // found although the address lacks it.
  lay(content, "given", id, fileName);
  return `content://given/document/document%3A${id}`;
}

/** Like the real player, it keeps playing when its sound is replaced, and when it is garbage-collected. */
class Sound extends globalThis.expo.SharedObject<{
  playbackStatusUpdate(status: { playing: boolean }): void;
}> {
  /**
   * Static, so that a test can count the playing players without having access to the one that the
   * app created.
   */
  static readonly heard = new Set<Sound>();
  static readonly onLockScreen = new Set<Sound>();
  play() {
    Sound.heard.add(this);
  }
  pause() {
    Sound.heard.delete(this);
  }
  /**
   * Leaves heard as it is. Code that wants silence before a new sound has to call pause.
   */
  replace() {}
  remove() {}
  async seekTo() {}
  setPlaybackRate() {}
  setActiveForLockScreen() {
    // The lock screen shows one player at a time, so a newly activated one takes the place of the
    // last.
    Sound.onLockScreen.clear();
    Sound.onLockScreen.add(this);
  }
  updateLockScreenMetadata() {}
  clearLockScreenControls() {
    // Removes only this player, so a call on one that has been displaced leaves the current one
    // alone.
    Sound.onLockScreen.delete(this);
  }
}
class Recorder extends globalThis.expo.SharedObject {
  async prepareToRecordAsync() {}
}
class Playlist extends globalThis.expo.SharedObject {
  add() {}
  insert() {}
}

/**
 * The fakes by the names under which the packages ask for their native modules. Tests reach them
 * through globalThis.expo.modules to read what they recorded or to trigger events.
 */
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
    /** Simulates another app sharing files: the package reports them and leaves temporary copies. */
    share(files: Record<string, string | Uint8Array>) {
      // The event is built once, so the repeated report on iOS names the same copies and not new
      // ones.
      const event = { value: process.env.EXPO_OS === "ios" ? sharedOnIOS(files) : sharedOnAndroid(files) };
      for (const hear of sharing) hear(event);
      // iOS reports them again when the app comes to the foreground.
      if (process.env.EXPO_OS === "ios") for (const hear of sharing) hear(event);
    },
    getShareIntent: done,
    clearShareIntent: done,
    addListener(name: string, hear: Hear) {
      // Other events are accepted but not kept. Removing such a listener later has no effect.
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
    // The native call takes the value before the name, in contrast to the order of the map.
    setValueWithKeyAsync: async (value: string, name: string) => void secrets.set(name, value),
    deleteValueWithKeyAsync: async (name: string) => void secrets.delete(name),
  },
  ExpoSharing: { shareAsync: done },
  ExpoSpeech: {
    said: [] as string[],
    async speak(_id: string, text: string, { voice }: { voice?: string }) {
      // iOS refuses a voice that it does not have, and this phone has none. The text is then not
      // recorded, and the caller has to speak it again without the voice.
      if (voice && process.env.EXPO_OS === "ios") throw new Error(`Invalid voice: ${voice}`);
      expoModules.ExpoSpeech.said.push(text);
    },
    // Stays true after the first spoken text, because stop does not empty the list.
    isSpeaking: async () => expoModules.ExpoSpeech.said.length > 0,
    stop: done,
    getVoices: async () => [],
    maxSpeechInputLength: 4_000,
    addListener: listener,
  },
  ExpoSplashScreen: { preventAutoHideAsync: async () => true, hideAsync: done, hide() {}, setOptions() {} },
  ExpoStoreReview: { isAvailableAsync: async () => false, requestReview: done },
  ExpoNetwork: { getIpAddressAsync: async () => "192.0.2.1", addListener: listener },
  ImageColors: { getColors: async () => ({ platform: "android", average: "#ffffff", dominant: "#000000" }) },
  VolumeKeys: teller<{ key: string }>(),
  Headphones: teller<void>(),
  ExpoWebBrowser: { openBrowserAsync: done, openAuthSessionAsync: done, dismissBrowser: done },
  ExpoAlternateAppIcons: {
    supportsAlternateIcons: true,
    getAppIconName: () => null,
    setAlternateAppIcon: done,
  },
};
