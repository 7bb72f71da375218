// Tests the audio player in the app's page, with short silent sounds instead of speech.

import { join } from "node:path";
import { build } from "esbuild";
import { afterAll, beforeAll, expect, it } from "vitest";
import { type OpenedApp, openApp } from "./app";

/**
 * Only the type comes from the module. The value exists in the page alone, where the bundle below
 * sets a global variable of this name.
 */
type Player = typeof import("../../src/device/sound/audioPlayer");
declare global {
  var player: Player;
}

let app: OpenedApp;

beforeAll(async () => {
  app = await openApp();
  // The page can't load a TypeScript module with its imports, so it is bundled in memory into one
  // script, whose exports end up in the global variable player.
  const { outputFiles } = await build({
    entryPoints: [join(import.meta.dirname, "../../src/device/sound/audioPlayer.ts")],
    bundle: true,
    write: false,
    format: "iife",
    globalName: "player",
  });
  await app.page.addScriptTag({ content: outputFiles[0]?.text });
}, 60_000);
afterAll(() => app.close());

it("plays sounds one after the other, and supports pausing and skipping", async () => {
  const { page } = app;
  // Browsers allow sound only after a user gesture.
  await page.mouse.click(200, 300);
  const heard = await page.evaluate(async (sounds) => {
    const { audioPlayer } = globalThis.player;
    const events: string[] = [];
    // Looks at nothing but the latest event, every 10 ms, so it suits events that no other event
    // follows at once.
    const until = (event: string) =>
      new Promise<void>((done) => {
        const timer = setInterval(() => {
          if (events.at(-1) !== event) return;
          clearInterval(timer);
          done();
        }, 10);
      });
    audioPlayer.registerPlaybackService(async () => {
      events.push("service");
    });
    audioPlayer.addEventListener("MediaItemTransition", ({ index, reason }) =>
      events.push(`${index} ${reason}`),
    );
    audioPlayer.addEventListener("PlaybackStateChanged", ({ state }) => {
      if (state === "ended") events.push(state);
    });
    for (const url of sounds) audioPlayer.addMediaItem({ mediaId: url, url });
    // The first two sounds last 0.2 seconds and move on by themselves. The third lasts 30, so it
    // is still playing at the pause, and the skip has to lead to the fourth.
    await audioPlayer.play();
    await until("2 auto");
    audioPlayer.pause();
    const wasPlaying = audioPlayer.isPlaying();
    await audioPlayer.play();
    audioPlayer.skipToIndex(3);
    await until("ended");
    // Index 4 is past the last of the four sounds, so the active one stays at 3.
    audioPlayer.skipToIndex(4);
    return { events, wasPlaying, active: audioPlayer.getActiveMediaItemIndex() };
  }, [0.2, 0.2, 30, 0.2].map(silence));
  expect(heard).toEqual({
    events: ["0 playlistChanged", "service", "1 auto", "2 auto", "3 seek", "ended"],
    wasPlaying: false,
    active: 3,
  });
});

/** Returns a data URL with this many seconds of silence. */
function silence(seconds: number): string {
  const rate = 8_000;
  const size = rate * seconds;
  // Samples of 8 bits are silent at 128, not at 0. For 0.2 seconds, size is 1600 and the whole
  // file has 1644 bytes.
  const wave = Buffer.alloc(44 + size, 128);
  wave.write("RIFF    WAVEfmt ", 0, "latin1");
  // Counts what comes after the first eight bytes: 36 + 1600 = 1636.
  wave.writeUInt32LE(36 + size, 4);
  // One channel, 8 bits.
  wave.writeUInt32LE(16, 16);
  wave.writeUInt16LE(1, 20);
  wave.writeUInt16LE(1, 22);
  wave.writeUInt32LE(rate, 24);
  wave.writeUInt32LE(rate, 28);
  wave.writeUInt16LE(1, 32);
  wave.writeUInt16LE(8, 34);
  wave.write("data", 36, "latin1");
  wave.writeUInt32LE(size, 40);
  return `data:audio/wav;base64,${wave.toString("base64")}`;
}
