// Speaks sentences with the device's voice, without files. In the background the system may suspend the app between two
// sentences, so the device gets many sentences at once then.

import type { SpeechOrder } from "@/device/sound/speech";

const MOST_AT_ONCE = 500;

interface Speech {
  /** Speaks them in order, and calls `onEnd` after each. */
  speak(orders: readonly SpeechOrder[], onEnd: (error?: unknown) => void): void;
  stop(): void;
}

export class DirectVoice<Sentence> {
  /** The sentences that the device has queued; it is speaking the first one. */
  #given: readonly Sentence[] = [];
  #onEnd: (error?: unknown) => void = () => {};

  constructor(
    private readonly speech: Speech,
    private readonly toSpeechOrder: (sentence: Sentence) => SpeechOrder,
    private readonly isInFront: () => boolean,
  ) {}

  /** Speaks the first sentence. The others may be queued in advance. */
  speak(sentences: readonly Sentence[], onEnd: (error?: unknown) => void): void {
    this.#onEnd = onEnd;
    if (this.#given.length > 0 && this.#given[0] === sentences[0]) return;
    this.#given = sentences.slice(0, this.isInFront() ? 1 : MOST_AT_ONCE);
    this.speech.speak(this.#given.map(this.toSpeechOrder), (error) => {
      this.#given = this.#given.slice(1);
      this.#onEnd(error);
    });
  }

  stop(): void {
    this.#given = [];
    this.speech.stop();
  }
}
