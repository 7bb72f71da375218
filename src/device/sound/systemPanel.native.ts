// The lock screen's panel belongs to a player. But the players of sentences take turns, and the phone's own voices have
// none. So silence is played for as long as something is read aloud, and the panel belongs to that. It has only play and
// pause.

import { requireNativeModule } from "expo";
import { type AudioPlayer, createAudioPlayer } from "expo-audio";
import { File, Paths } from "expo-file-system";
import { Platform } from "react-native";
import { files } from "../storage/files";
import type { ShownItem, SystemCommand } from "./systemPanel";

/** Our own module, in `modules/headphones`. */
interface Headphones {
  addListener(name: "gone", hear: () => void): { remove(): void };
}

let tellCommand: (command: SystemCommand) => void = () => {};
let silence: AudioPlayer | null = null;
let headphones: { remove(): void } | undefined;
let shown = "";
let isWanted = false;

export function listenToSystem(hear: (command: SystemCommand) => void): void {
  tellCommand = hear;
}

export function showToSystem({ title, artist, artworkUrl }: ShownItem, isPlaying: boolean): void {
  if (!silence && !isPlaying) return;
  silence ??= createSilence();
  headphones ??= hearHeadphones();
  const item = { title, artist, artworkUrl: artworkUrl && files.pageAddress(artworkUrl) };
  // The panel would flicker if it were filled anew for each sentence.
  if (JSON.stringify(item) !== shown) {
    if (shown) silence.updateLockScreenMetadata(item);
    else silence.setActiveForLockScreen(true, item, { isLiveStream: true });
    shown = JSON.stringify(item);
  }
  if (isPlaying === isWanted) return;
  isWanted = isPlaying;
  if (isPlaying) silence.play();
  else silence.pause();
}

export function leaveSystem(): void {
  if (!silence) return;
  silence.clearLockScreenControls();
  silence.remove();
  silence.release();
  silence = null;
  headphones?.remove();
  headphones = undefined;
  shown = "";
  isWanted = false;
}

/** Everybody around would hear the book. An iPhone pauses all players by itself. */
function hearHeadphones() {
  if (Platform.OS !== "android") return undefined;
  return requireNativeModule<Headphones>("Headphones").addListener("gone", () => {
    if (isWanted) tellCommand("RemotePause");
  });
}

function createSilence(): AudioPlayer {
  const file = new File(Paths.cache, "silence.wav");
  if (!file.exists) file.write(silentWave(10));
  const player = createAudioPlayer({ uri: file.uri }, { keepAudioSessionActive: true });
  player.loop = true;
  let wasPlaying = false;
  player.addListener("playbackStatusUpdate", ({ playing, isBuffering }) => {
    if (playing === wasPlaying || isBuffering) return;
    wasPlaying = playing;
    if (playing === isWanted || player !== silence) return;
    // The panel's button works the player by itself.
    isWanted = playing;
    tellCommand(playing ? "RemotePlay" : "RemotePause");
  });
  return player;
}

/** A WAVE file with one channel of 8 bits, in which 128 is silence. */
function silentWave(seconds: number): Uint8Array<ArrayBuffer> {
  const rate = 8_000;
  const size = rate * seconds;
  const bytes = new Uint8Array(44 + size).fill(128);
  const view = new DataView(bytes.buffer);
  const numbers = [
    0x46464952,
    36 + size,
    0x45564157,
    0x20746d66,
    16,
    0x10001,
    rate,
    rate,
    0x80001,
    0x61746164,
    size,
  ];
  for (const [at, number] of numbers.entries()) view.setUint32(4 * at, number, true);
  return bytes;
}
