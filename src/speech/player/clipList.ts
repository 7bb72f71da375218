// The sounds of one list of sentences, made a little ahead of the listener. They go with their list: what arrives after
// `close` reaches nobody.

import { DeviceError } from "@/device/deviceError";

export const SYSTEM_ENGINE = "system";
export const OFFICIAL_ENGINE = "official-ai-voice-plugin";

export interface SpeechNode {
  /** As the book shows it. */
  text: string;
  /** After the user's text rules. */
  speechText: string;
  speechVoice: string;
  /** 1, the default, is the voice's own. */
  speechPitch?: number;
  speechEngine: string;
}

export type Clip =
  | { kind: "file"; path: string }
  /** The device makes no file of it, and has to say it itself. */
  | { kind: "direct" }
  /** The text rules have left nothing to say. */
  | { kind: "silent" }
  | { kind: "failed"; error: unknown };

export interface ClipSource {
  /**
   * Answers the file, or null when no more may be asked for now. `isFirst`: the listener waits for it. `signal`: it has
   * been given up.
   */
  makeClip(node: SpeechNode, isFirst: boolean, signal: AbortSignal): Promise<string | null>;
  /** The service has understood, and will hardly answer otherwise the next time. */
  isRefusal(error: unknown): boolean;
  /** Nobody will play these files again. */
  release(paths: string[]): void;
  /** Answers the way to cancel it. */
  later(delay: number, action: () => void): () => void;
}

export interface ClipListener {
  onClip(): void;
  onRefusal(): void;
  /** The voice is asked again in a moment. `isLasting`: it has been for a while, in vain. */
  onTrouble(error: unknown, isLasting: boolean): void;
}

const LOOK_AHEAD = 20;
const FIRST_BATCH = 10;
/** `loading`: a server may have to load the voice before its first answer. */
const PATIENCE = { device: 10_000, service: 20_000, loading: 60_000 };
const PAUSE = { first: 500, longest: 8_000 };
/** Without one good answer between them. With the pauses these are half a minute. */
const LASTING_TROUBLE = 8;
/** A sentence that fails so often, while others get their sound, gets none. */
const MOST_TRIES = 4;

export class ClipList {
  readonly #clips = new Map<number, Clip>();
  readonly #pending = new Map<number, () => void>();
  readonly #tries = new Map<number, number>();
  /** Since the last good answer. */
  #failures = 0;
  /** Stands while nothing is asked for after a failure, and ends that. */
  #endPause: (() => void) | null = null;
  /** Where the listener is, and where they began; null while they have paused. */
  #wanted: { at: number; first: number } | null = null;
  /** The device's synthesis has hung, or there is none: it is not asked again. */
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

  /** The sentence at `index`, and those after it, that the device is known to say itself. */
  directFrom(index: number): SpeechNode[] {
    const nodes: SpeechNode[] = [];
    for (const [step, node] of this.nodes.slice(index).entries()) {
      const kind = this.get(index + step)?.kind;
      if (kind === "direct") nodes.push(node);
      else if (kind !== "silent") break;
    }
    return nodes;
  }

  /** Works on the sentence at `index` and those that follow it. */
  want(index: number): void {
    this.#wanted = { at: index, first: this.#wanted?.first ?? index };
    this.#work();
  }

  /** Asks for nothing more. What is on its way is kept when it comes. */
  rest(): void {
    this.#wanted = null;
  }

  /** Its file cannot be played. */
  spoil(index: number, error: unknown): void {
    this.#clips.set(index, this.#isOfDevice(index) ? { kind: "direct" } : { kind: "failed", error });
  }

  /** Sentences that have failed get another try, at once. */
  forgive(): void {
    for (const [index, { kind }] of this.#clips) if (kind === "failed") this.#clips.delete(index);
    this.#tries.clear();
    this.#failures = 0;
    this.#endPause?.();
    this.#endPause = null;
  }

  close(): void {
    this.rest();
    this.#endPause?.();
    for (const giveUp of this.#pending.values()) giveUp();
    this.#pending.clear();
    this.source.release([...this.#clips.values()].flatMap((clip) => (clip.kind === "file" ? clip.path : [])));
  }

  #work(): void {
    if (!this.#wanted || this.#endPause) return;
    const { first } = this.#wanted;
    const missing = this.#missing();
    // Whether it is the voice that fails or the sentence, the next ones tell.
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
    // Asking again soon is of little use.
    const isGrave = isLate || this.source.isRefusal(error);
    const tries = (this.#tries.get(index) ?? 0) + (isGrave ? 2 : 1);
    this.#tries.set(index, tries);
    // At a chapter's end there may be no others left.
    const areLast = isGrave && this.#missing().every((other) => (this.#tries.get(other) ?? 0) >= MOST_TRIES);
    const isAnswering = this.#failures === 0 || (this.hasAnswered && areLast);
    if (this.#isOfDevice(index) || (tries >= MOST_TRIES && isAnswering)) {
      this.spoil(index, error);
      this.listener.onClip();
    } else if (!this.#endPause) {
      // Requests that were under way together fail for one reason, and count once.
      if (isLate) this.#failures += this.hasAnswered ? LASTING_TROUBLE / 2 : LASTING_TROUBLE;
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
