// One sound on a phone, and what the lock screen shows and commands of it. That has only play and pause.

import { type AudioPlayer, createAudioPlayer, setAudioModeAsync } from "expo-audio";
import { files } from "../storage/files";
import type { MediaItem } from "./audioPlayer";
import { beat } from "./clock.native";
import type { Sound, SoundEvents, SystemCommand } from "./sound";

const addressOf = (url: string): string => (url.startsWith("file:///") ? files.pageAddress(url) : url);

let tellCommand: (command: SystemCommand) => void = () => {};
/** What the lock screen shows now. */
let shown: AudioPlayer | null = null;
const players = new WeakMap<Sound, () => AudioPlayer>();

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
      if (isEmpty) {
        // By the lock screen, which still shows the sound before.
        if (status.playing) made.pause();
        return;
      }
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
        if (status.playing === before.playing || made !== shown) return;
        if (status.playing) events.playing?.();
        // The lock screen works the player by itself, and the app hears of it in this way.
        if (status.playing !== isWanted && !status.isBuffering) {
          isWanted = status.playing;
          tellCommand(status.playing ? "RemotePlay" : "RemotePause");
        }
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
      if (player === shown) {
        shown = null;
        player.clearLockScreenControls();
      }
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
  players.set(sound, open);
  return sound;
}

export const prepareOutput = (): Promise<void> =>
  setAudioModeAsync({ playsInSilentMode: true, shouldPlayInBackground: true, interruptionMode: "doNotMix" });

export function listenToSystem(hear: (command: SystemCommand) => void): void {
  tellCommand = hear;
}

export function showToSystem(sound: Sound, { title, artist, artworkUrl }: MediaItem): void {
  const player = players.get(sound)?.();
  if (!player) return;
  shown = player;
  player.setActiveForLockScreen(true, { title, artist, artworkUrl: artworkUrl && addressOf(artworkUrl) });
}
