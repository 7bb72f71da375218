// One sound that can be loaded, played and stopped.

import { files } from "../storage/files";

declare global {
  interface Navigator {
    readonly audioSession?: { type: string };
  }
}

export interface Sound {
  /** A file of the app or a web address; null empties it, and it stays ready for the next one. */
  load(url: string | null, rate?: number): void;
  /** Gives back what the system holds for it. A phone may not take that again while its screen is off. */
  release(): void;
  /** A start that is overtaken by a pause or another address is no failure. */
  play(): Promise<void>;
  pause(): void;
  rewind(): void;
  isPlaying(): boolean;
  hasEnded(): boolean;
  /** What was loaded last cannot be played. */
  hasFailed(): boolean;
}

export type SoundEvents = Partial<Record<"ready" | "waiting" | "playing" | "ended" | "failed", () => void>>;

export function createSound(events: SoundEvents): Sound {
  const audio = new Audio();
  audio.preload = "auto";
  const on = (name: string, event: keyof SoundEvents) =>
    audio.addEventListener(name, () => audio.hasAttribute("src") && events[event]?.());
  on("canplay", "ready");
  on("waiting", "waiting");
  on("playing", "playing");
  on("error", "failed");
  on("ended", "ended");
  const empty = () => {
    audio.pause();
    audio.removeAttribute("src");
  };
  return {
    load(url, rate = 1) {
      // Browsers are silent outside this range.
      audio.defaultPlaybackRate = Math.min(Math.max(rate, 0.5), 4);
      if (url !== null) audio.src = url.startsWith("file:///") ? files.pageAddress(url) : url;
      else empty();
    },
    release: empty,
    // A sound that cannot be read tells of it by its event.
    play: () =>
      audio.play().catch((error: Error) => {
        if (error.name !== "AbortError" && error.name !== "NotSupportedError") throw error;
      }),
    pause: () => audio.pause(),
    rewind() {
      audio.currentTime = 0;
    },
    isPlaying: () => !audio.paused,
    hasEnded: () => audio.ended,
    hasFailed: () => audio.error !== null,
  };
}

/** Where the system asks what a sound is for, it hears that this one goes on in the background. */
export async function prepareOutput(): Promise<void> {
  if (navigator.audioSession) navigator.audioSession.type = "playback";
}
