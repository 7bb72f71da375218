// Plays one short sound from the web, such as a spoken word, beside the queue of read-aloud.

import { createSound, prepareOutput } from "./sound";

export interface ClipPlayer {
  /** From its start. */
  play(): Promise<void>;
  release(): void;
}

export function createClipPlayer(url: string): ClipPlayer {
  const sound = createSound({});
  sound.load(url);
  return {
    async play() {
      // Without this, a muted phone plays nothing.
      await prepareOutput();
      sound.rewind();
      return sound.play();
    },
    release: () => sound.release(),
  };
}
