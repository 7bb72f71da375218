// One sound on a phone.

import { type AudioPlayer, createAudioPlayer, setAudioModeAsync } from "expo-audio";
import { Platform } from "react-native";
import { files } from "../storage/files";
import { beat } from "./clock.native";
import type { Sound, SoundEvents } from "./sound";
import { getMediaVolume } from "./volume.native";

const addressOf = (url: string): string => (url.startsWith("file:///") ? files.pageAddress(url) : url);

export function createSound(events: SoundEvents): Sound {
  let player: AudioPlayer | null = null;
  let isEmpty = true;
  let isWanted = false;
  let hasEnded = false;
  let hasFailed = false;
  /** The system refuses to look for a place in a sound that has not been loaded yet. */
  let canRewind = false;
  let rewinding: Promise<void> | undefined;
  let last = { playing: false, isLoaded: false, isBuffering: false };

  const open = (): AudioPlayer => {
    if (player) return player;
    // Keeps the audio session active between two sounds, so that the system does not suspend the app.
    const made = createAudioPlayer(null, { keepAudioSessionActive: true });
    player = made;
    made.addListener("playbackStatusUpdate", (status) => {
      beat();
      if (isEmpty) return;
      const before = last;
      last = status;
      canRewind ||= status.isLoaded;
      if (status.error && !hasFailed) {
        hasFailed = true;
        events.failed?.();
      } else if (status.didJustFinish) {
        isWanted = false;
        hasEnded = true;
        events.ended?.();
      } else {
        if (status.isLoaded && !before.isLoaded) events.ready?.();
        if (status.isBuffering && !before.isBuffering) events.waiting?.();
        if (status.playing && !before.playing) events.playing?.();
      }
    });
    return made;
  };

  const sound: Sound = {
    load(url, rate = 1) {
      hasFailed = false;
      hasEnded = false;
      isWanted = false;
      canRewind = false;
      rewinding = undefined;
      last = { playing: false, isLoaded: false, isBuffering: false };
      // A player that plays, or has played to the end, would start the next sound by itself.
      player?.pause();
      isEmpty = url === null;
      if (url === null) return;
      open().replace({ uri: addressOf(url) });
      // Phones play twice as fast at most.
      open().setPlaybackRate(rate);
    },
    release() {
      sound.load(null);
      if (!player) return;
      player.remove();
      // Releases the decoder now instead of at the next garbage collection.
      player.release();
      player = null;
    },
    async play() {
      isWanted = true;
      hasEnded = false;
      // At its end, a sound would end again at once.
      await rewinding;
      if (isWanted) open().play();
    },
    pause() {
      isWanted = false;
      player?.pause();
    },
    rewind() {
      if (canRewind) rewinding = player?.seekTo(0);
    },
    isPlaying: () => isWanted,
    hasEnded: () => hasEnded,
    hasFailed: () => hasFailed,
  };
  return sound;
}

export async function prepareOutput(): Promise<void> {
  // The first use of the module for the volume has an iPhone mute this app while it is locked. So that comes before.
  if (Platform.OS === "ios") await getMediaVolume();
  const inBackground = { playsInSilentMode: true, shouldPlayInBackground: true } as const;
  await setAudioModeAsync({ ...inBackground, interruptionMode: "doNotMix" });
}
