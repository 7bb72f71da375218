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
  /** Answers the file, or null when no more may be asked for now. `isFirst`: the listener waits for it. */
  makeClip(node: SpeechNode, isFirst: boolean): Promise<string | null>;
  /** Nobody will play these files again. */
  release(paths: string[]): void;
  /** Answers the way to cancel it. */
  later(delay: number, action: () => void): () => void;
}

const LOOK_AHEAD = 20;
const FIRST_BATCH = 10;
const PATIENCE = { device: 10_000, service: 20_000 };

export class ClipList {
  readonly #clips = new Map<number, Clip>();
  readonly #pending = new Map<number, () => void>();
  /** Where the listener is, and where they began; null while they have paused. */
  #wanted: { at: number; first: number } | null = null;
  /** The device's synthesis has hung, or there is none: it is not asked again. */
  #isStuck = false;

  constructor(
    readonly nodes: readonly SpeechNode[],
    private readonly source: ClipSource,
    private readonly listener: { onClip(): void; onRefusal(): void },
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
    this.#clips.set(index, this.#failure(index, error));
  }

  /** Sentences that have failed get another try. */
  forgive(): void {
    for (const [index, { kind }] of this.#clips) if (kind === "failed") this.#clips.delete(index);
  }

  close(): void {
    this.rest();
    for (const cancel of this.#pending.values()) cancel();
    this.#pending.clear();
    this.source.release([...this.#clips.values()].flatMap((clip) => (clip.kind === "file" ? clip.path : [])));
  }

  #work(): void {
    if (!this.#wanted) return;
    const { at, first } = this.#wanted;
    for (const [step, node] of this.nodes.slice(at, at + LOOK_AHEAD + 1).entries()) {
      const index = at + step;
      if (this.#pending.size >= (node.speechEngine === OFFICIAL_ENGINE ? 10 : 1)) return;
      if (!this.get(index) && !this.#pending.has(index)) this.#make(index, node, index < first + FIRST_BATCH);
    }
  }

  #make(index: number, node: SpeechNode, isFirst: boolean): void {
    const isDevice = node.speechEngine === SYSTEM_ENGINE;
    const cancel = this.source.later(isDevice ? PATIENCE.device : PATIENCE.service, () => {
      console.warn("TTS request timeout for index", index);
      this.#isStuck = isDevice;
      settle(this.#failure(index, new Error("The voice does not answer")));
    });
    const settle = (clip: Clip | null) => {
      if (this.#pending.get(index) !== cancel) return;
      cancel();
      this.#pending.delete(index);
      if (clip) this.#clips.set(index, clip);
      if (clip) this.listener.onClip();
      else this.listener.onRefusal();
      this.#work();
    };
    this.#pending.set(index, cancel);
    this.source.makeClip(node, isFirst).then(
      (path) => settle(path === null ? null : { kind: "file", path }),
      (error) => {
        if (isDevice && error instanceof DeviceError && error.code === "missing") this.#isStuck = true;
        settle(this.#failure(index, error));
      },
    );
  }

  #failure(index: number, error: unknown): Clip {
    return this.nodes[index]?.speechEngine === SYSTEM_ENGINE ? { kind: "direct" } : { kind: "failed", error };
  }
}
