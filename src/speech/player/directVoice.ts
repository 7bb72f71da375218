// Says sentences with the device's own voice. While another app is in front, the system may put this one to sleep between
// two of them: the device gets many at once then, and says them whether or not the app is awake.

import type { SpeechOrder } from "@/device/sound/speech";

const MOST_AT_ONCE = 500;

interface Speech {
  /** Says them one after the other, and calls `onEnd` after each. */
  speak(orders: readonly SpeechOrder[], onEnd: (error?: unknown) => void): void;
  stop(): void;
}

export class DirectVoice<Sentence> {
  /** What the device has been given. It is saying the first one. */
  #given: readonly Sentence[] = [];
  #onEnd: (error?: unknown) => void = () => {};

  constructor(
    private readonly speech: Speech,
    private readonly orderOf: (sentence: Sentence) => SpeechOrder,
    private readonly isInFront: () => boolean,
  ) {}

  /** Says the first sentence. Those that follow it may be said ahead of the call that asks for them. */
  speak(sentences: readonly Sentence[], onEnd: (error?: unknown) => void): void {
    this.#onEnd = onEnd;
    if (this.#given.length > 0 && this.#given[0] === sentences[0]) return;
    this.#given = sentences.slice(0, this.isInFront() ? 1 : MOST_AT_ONCE);
    this.speech.speak(this.#given.map(this.orderOf), (error) => {
      this.#given = this.#given.slice(1);
      this.#onEnd(error);
    });
  }

  stop(): void {
    this.#given = [];
    this.speech.stop();
  }
}
