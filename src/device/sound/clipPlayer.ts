// Plays one short sound from the web, such as a spoken word, beside the queue of read-aloud.

export interface ClipPlayer {
  /** From its start. */
  play(): Promise<void>;
  release(): void;
}

export function createClipPlayer(url: string): ClipPlayer {
  const sound = new Audio(url);
  return {
    play() {
      sound.currentTime = 0;
      return sound.play();
    },
    release() {
      sound.pause();
      sound.removeAttribute("src");
    },
  };
}
