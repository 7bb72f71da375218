// Generates the audio clips of a list of sentences a little ahead of playback. Clips that arrive after `close` are
// ignored.

import { DeviceError } from "@/device/deviceError";

export const SYSTEM_ENGINE = "system";
export const OFFICIAL_ENGINE = "official-ai-voice-plugin";

export interface SpeechNode {
  /** The text in the book. */
  text: string;
  /** The text after applying the user's text rules. */
  speechText: string;
  speechVoice: string;
  /** 1, the default, is the voice's normal pitch. */
  speechPitch?: number;
  speechEngine: string;
}

export type Clip =
  | { kind: "file"; path: string }
  /** The device cannot write this to a file and has to speak it directly. */
  | { kind: "direct" }
  /** The text rules have removed the whole text. */
  | { kind: "silent" }
  | { kind: "failed"; error: unknown };

/** What can help after a failure: time, another sentence, or only the user, who has to enter the right key or to pay. */
export type Remedy = "time" | "otherText" | "user";

export interface ClipSource {
  /**
   * Resolves with the file, or with null if no more requests are allowed now. `isFirst`: the listener is waiting for
   * this clip. `signal` aborts the request.
   */
  makeClip(node: SpeechNode, isFirst: boolean, signal: AbortSignal): Promise<string | null>;
  remedyFor(error: unknown): Remedy;
  /** The files are no longer needed. */
  release(paths: string[]): void;
  /** Returns a function that cancels the timer. */
  later(delay: number, action: () => void): () => void;
}

export interface ClipListener {
  onClip(): void;
  onRefusal(): void;
  /** A request has failed and will be retried. `isLasting`: it has been failing for a while, or will go on to. */
  onTrouble(error: unknown, isLasting: boolean): void;
}

const LOOK_AHEAD = 20;
const FIRST_BATCH = 10;
/** `loading`: before its first answer a server may have to load the voice. */
const PATIENCE = { device: 10_000, service: 20_000, loading: 60_000 };
const PAUSE = { first: 500, longest: 8_000 };
/** So many failures in a row count as lasting. With the pauses these take half a minute. */
const LASTING_TROUBLE = 8;
/** After so many failed tries a sentence is skipped, if other sentences work. */
const MOST_TRIES = 4;

export class ClipList {
  readonly #clips = new Map<number, Clip>();
  readonly #pending = new Map<number, () => void>();
  readonly #tries = new Map<number, number>();
  /** Failures in a row. */
  #failures = 0;
  /** Ends the pause after a failure; null while there is none. */
  #endPause: (() => void) | null = null;
  /** The current sentence, and the one where playback started; null while paused. */
  #wanted: { at: number; first: number } | null = null;
  /** The device's speech synthesis to files hangs or is missing, so it is not used again. */
  #isStuck = false;

  constructor(
    readonly nodes: readonly SpeechNode[],
    private readonly source: ClipSource,
    private readonly listener: ClipListener,
    public hasAnswered = false,
  ) {
    for (const [index, { speechText }] of nodes.entries()) {
      if (!speechText.trim()) this.#clips.set(index, { kind: "silent" });
    }
  }

  get(index: number): Clip | undefined {
    return this.#clips.get(index) ?? (this.#isStuck && this.nodes[index] ? { kind: "direct" } : undefined);
  }

  /** The sentence at `index` and those after it that have to be spoken directly. */
  directFrom(index: number): SpeechNode[] {
    const nodes: SpeechNode[] = [];
    for (const [step, node] of this.nodes.slice(index).entries()) {
      const kind = this.get(index + step)?.kind;
      if (kind === "direct") nodes.push(node);
      else if (kind !== "silent") break;
    }
    return nodes;
  }

  /** Generates the clip at `index` and those after it. */
  generateFrom(index: number): void {
    this.#wanted = { at: index, first: this.#wanted?.first ?? index };
    this.#work();
  }

  /** Starts no new requests. The results of running ones are kept. */
  pauseRequests(): void {
    this.#wanted = null;
  }

  /** Marks a clip whose file cannot be played. */
  markUnplayable(index: number, error: unknown): void {
    this.#clips.set(index, this.#isOfDevice(index) ? { kind: "direct" } : { kind: "failed", error });
  }

  /** Retries all failed sentences at once. */
  retryFailed(): void {
    for (const [index, { kind }] of this.#clips) if (kind === "failed") this.#clips.delete(index);
    this.#tries.clear();
    this.#failures = 0;
    this.#endPause?.();
    this.#endPause = null;
  }

  close(): void {
    this.pauseRequests();
    this.#endPause?.();
    for (const giveUp of this.#pending.values()) giveUp();
    this.#pending.clear();
    this.source.release([...this.#clips.values()].flatMap((clip) => (clip.kind === "file" ? clip.path : [])));
  }

  #work(): void {
    if (!this.#wanted || this.#endPause) return;
    const { first } = this.#wanted;
    const missing = this.#missing();
    // After repeated failures, tries later sentences: they show whether the voice or this sentence is the problem.
    const passed = missing.length > 0 ? (this.#failures >> 1) % missing.length : 0;
    for (const index of [...missing.slice(passed), ...missing.slice(0, passed)]) {
      const node = this.nodes[index];
      if (!node || this.#pending.size >= (node.speechEngine === OFFICIAL_ENGINE ? 10 : 1)) return;
      this.#make(index, node, index < first + FIRST_BATCH);
    }
  }

  #missing(): number[] {
    const { at } = this.#wanted ?? { at: this.nodes.length };
    return [...this.nodes.slice(at, at + LOOK_AHEAD + 1).keys()]
      .map((step) => at + step)
      .filter((index) => !this.get(index) && !this.#pending.has(index));
  }

  #make(index: number, node: SpeechNode, isFirst: boolean): void {
    const isDevice = this.#isOfDevice(index);
    const request = new AbortController();
    const patience = isDevice ? "device" : this.hasAnswered ? "service" : "loading";
    const cancelTimer = this.source.later(PATIENCE[patience], () => {
      console.warn("TTS request timeout for index", index);
      this.#isStuck = isDevice;
      settle(() => this.#failed(index, new Error("The voice does not answer."), true));
    });
    const giveUp = () => {
      cancelTimer();
      request.abort();
    };
    const settle = (act: () => void) => {
      if (this.#pending.get(index) !== giveUp) return;
      giveUp();
      this.#pending.delete(index);
      act();
      this.#work();
    };
    this.#pending.set(index, giveUp);
    this.source.makeClip(node, isFirst, request.signal).then(
      (path) => settle(() => (path === null ? this.listener.onRefusal() : this.#made(index, path))),
      (error) => {
        if (isDevice && error instanceof DeviceError && error.code === "missing") this.#isStuck = true;
        settle(() => this.#failed(index, error));
      },
    );
  }

  #made(index: number, path: string): void {
    this.hasAnswered = true;
    this.#failures = 0;
    this.#clips.set(index, { kind: "file", path });
    this.listener.onClip();
  }

  #failed(index: number, error: unknown, isLate = false): void {
    const remedy = isLate ? "otherText" : this.source.remedyFor(error);
    // Counts double, as a retry will hardly help.
    const isGrave = remedy !== "time";
    const tries = (this.#tries.get(index) ?? 0) + (isGrave ? 2 : 1);
    this.#tries.set(index, tries);
    // At the end of a chapter there may be no other sentences to compare with.
    const areLast = isGrave && this.#missing().every((other) => (this.#tries.get(other) ?? 0) >= MOST_TRIES);
    const isAnswering = this.#failures === 0 || (this.hasAnswered && areLast);
    const isItsOwnFault = remedy !== "user" && tries >= MOST_TRIES && isAnswering;
    if (this.#isOfDevice(index) || isItsOwnFault) {
      this.markUnplayable(index, error);
      this.listener.onClip();
    } else if (!this.#endPause) {
      // Parallel requests fail for the same reason, so they count once.
      if (remedy === "user") this.#failures += LASTING_TROUBLE;
      else if (isLate) this.#failures += this.hasAnswered ? LASTING_TROUBLE / 2 : LASTING_TROUBLE;
      else this.#failures += isGrave ? 2 : 1;
      const pause = Math.min(PAUSE.first * 2 ** (this.#failures - 1), PAUSE.longest);
      this.#endPause = this.source.later(pause, () => {
        this.#endPause = null;
        this.#work();
      });
      this.listener.onTrouble(error, this.#failures >= LASTING_TROUBLE);
    }
  }

  #isOfDevice = (index: number) => this.nodes[index]?.speechEngine === SYSTEM_ENGINE;
}
