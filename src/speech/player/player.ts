// The read-aloud player, a state machine. User actions, chapters and events of the audio player come in; commands go
// out through `PlayerPorts`. It never waits: each event changes the state and calls `#proceed`, which acts on the new
// state. So a clip that arrives late cannot undo a pause or a jump.

import { lettersOf } from "@/kit/text/sentences";
import { type Clip, ClipList, type ClipSource, type SpeechNode } from "./clipList";

export interface Chapter {
  /** The index of the document in the book. */
  index: number;
  /** The sentences by paragraph. */
  blocks: readonly (readonly string[])[];
}

/** The state for the player sheet. */
export interface PlayerView {
  /** Null until the chapter's sentences are known. */
  nodes: readonly SpeechNode[] | null;
  index: number;
  isPlaying: boolean;
  /** Waiting for the audio of the current sentence. */
  isWaiting: boolean;
  /** The error that made a retry necessary. */
  trouble?: unknown;
}

export interface PlayerPorts extends ClipSource {
  /** The audio player's queue. Its events call `clipBegan`, `queueEnded` and `clipFailed`. */
  queue: {
    add(mediaId: string, path: string, node: SpeechNode): void;
    skipTo(position: number): void;
    play(): void;
    pause(): void;
    clear(): void;
    /** Reading has ended. */
    release(): void;
  };
  /** The device's voice speaks the first sentence and may prepare the others. After `stop` it calls nothing back. */
  voice: { speak(nodes: readonly SpeechNode[], onEnd: (error?: unknown) => void): void; stop(): void };
  book: {
    chapterCount(): number;
    /** Requests the text of a chapter, by default the current one. The reply is a call of `receiveChapter`. */
    requestChapter(chapter?: number): void;
    /** Shows a sentence in the book. `after` is the previous sentence if playback has moved on by itself. */
    follow(chapter: number, nodes: readonly SpeechNode[], index: number, after?: number): void;
    /** Highlights a sentence if it is on the page, without turning to it. */
    mark(node: SpeechNode): void;
  };
  /** Never rejects. */
  makeNodes(chapter: Chapter): Promise<SpeechNode[]>;
  show(view: PlayerView): void;
  /** Reports that reading has stopped because the voice keeps failing. */
  giveUp(error: unknown): void;
}

/** After so many failures in a row reading stops. Skipping on would race through the book. */
const MOST_FAILURES = 5;

const mediaIdOf = (index: number) => `audio-${index}`;

export class Player {
  /** Nothing has been played or selected here yet. */
  isUntouched = true;
  #chapter: Chapter | null = null;
  /** Null while the chapter's nodes are being made. */
  #clips: ClipList | null = null;
  /** The number of letters before the first sentence to read, until the nodes are made. */
  #start = 0;
  /** The next chapter, while its text is being requested. */
  #awaited: number | undefined;
  #index = 0;
  #isPlaying = false;
  #sound: "none" | "queue" | "voice" = "none";
  /**
   * The indices of the sentences in the audio player's queue. If there are any, the current sentence is the queue's
   * active item.
   */
  #queued: number[] = [];
  #failures = 0;
  /** Where the first of these failures happened, possibly in the previous chapter. */
  #troubleBegan: { chapter: Chapter; letters: number } | null = null;
  /** The voice's last error, until it works again. */
  #trouble: { error: unknown; isLasting: boolean } | undefined;
  /** The voice has generated a clip, so it is loaded. */
  #hasAnswered = false;
  /** Identifies the latest call of `makeNodes`. */
  #making = {};

  constructor(private readonly ports: PlayerPorts) {}

  get chapter(): number | undefined {
    return this.#chapter?.index;
  }

  get isBetweenChapters(): boolean {
    return this.#awaited !== undefined;
  }

  get sentence(): SpeechNode | undefined {
    return this.#clips?.nodes[this.#index];
  }

  play(): void {
    if (this.#isPlaying) return;
    this.#isPlaying = true;
    this.isUntouched = false;
    this.#failures = 0;
    this.#trouble = undefined;
    this.#clips?.retryFailed();
    this.#follow();
    this.#proceed();
    if (!this.#chapter) this.ports.book.requestChapter(this.#awaited);
  }

  pause(): void {
    if (!this.#isPlaying) return;
    this.#isPlaying = false;
    this.#silence();
    this.#proceed();
  }

  /** Stops reading and forgets the position. */
  reset(): void {
    this.#isPlaying = false;
    this.#awaited = undefined;
    this.#drop(null);
    this.ports.queue.release();
    this.#proceed();
  }

  /** The user has selected a sentence. */
  select(index: number): void {
    if (!this.#clips?.nodes[index]) return;
    this.isUntouched = false;
    this.#silence();
    this.#index = index;
    this.#failures = 0;
    this.#trouble = undefined;
    this.#clips.retryFailed();
    const position = this.#queued.indexOf(index);
    if (position >= 0) this.ports.queue.skipTo(position);
    else this.#clearQueue();
    this.#follow();
    this.#proceed();
  }

  next(): void {
    if (!this.#clips) return;
    if (this.#clips.nodes[this.#index + 1]) this.select(this.#index + 1);
    else this.#endChapter();
  }

  prev(): void {
    // A silent sentence would be skipped, which leads straight back here.
    let index = this.#index - 1;
    while (index > 0 && this.#clips?.get(index)?.kind === "silent") index--;
    this.select(Math.max(index, 0));
  }

  /**
   * The book reports its current chapter, and the first sentence on the page. It does so for many reasons, so a chapter
   * that is being read already counts only if the user has moved (`isMoved`).
   */
  receiveChapter(chapter: Chapter, start: number, isMoved = false): void {
    const isKnown = chapter.index === this.chapter || chapter.index + 1 === this.#awaited;
    if (isKnown && !isMoved) return;
    const isNext = chapter.index === this.#awaited && !isMoved;
    this.#awaited = undefined;
    this.isUntouched = !this.#isPlaying;
    this.#load(chapter, isNext ? 0 : lettersIn(chapter.blocks.flat().slice(0, start)));
  }

  /** The voice or the speed has changed: continues at the same sentence with new clips. */
  refresh(): void {
    if (!this.#chapter) return;
    this.#hasAnswered = false;
    const before = this.#clips?.nodes.slice(0, this.#index).map(({ text }) => text);
    this.#load(this.#chapter, before ? lettersIn(before) : this.#start);
  }

  /** The book was opened anew, which has removed the highlight of the sentence. */
  bookReopened(): void {
    if (!this.isUntouched && this.sentence) this.ports.book.mark(this.sentence);
  }

  /** The audio player has moved on to its next item. */
  clipBegan(mediaId: string): void {
    const index = this.#queued.find((queued) => mediaIdOf(queued) === mediaId);
    if (index === undefined) return;
    // The event may arrive after a pause.
    if (this.#sound !== "queue") this.ports.queue.pause();
    this.#failures = 0;
    this.#moveOn(index);
    this.#proceed();
  }

  queueEnded(): void {
    if (this.#queued.length === 0) return;
    this.#clearQueue();
    this.#sentenceEnded();
  }

  clipFailed(error: unknown): void {
    if (this.#queued.length === 0) return;
    this.#clearQueue();
    this.#clips?.markUnplayable(this.#index, error);
    this.#proceed();
  }

  #load(chapter: Chapter, start: number): void {
    this.#drop(chapter);
    this.#start = start;
    const making = this.#making;
    this.#proceed();
    void this.ports.makeNodes(chapter).then((nodes) => {
      if (making !== this.#making) return;
      const listener = {
        onClip: () => this.#clipCame(),
        onRefusal: () => this.pause(),
        onTrouble: (error: unknown, isLasting: boolean) => this.#voiceFailed(error, isLasting),
      };
      this.#clips = new ClipList(nodes, this.ports, listener, this.#hasAnswered);
      this.#index = indexAtLetter(nodes, start);
      this.#follow();
      this.#proceed();
    });
  }

  #drop(next: Chapter | null): void {
    this.#silence();
    this.#clearQueue();
    this.#clips?.close();
    this.#clips = null;
    this.#chapter = next;
    this.#index = 0;
    this.#making = {};
    this.#trouble = undefined;
  }

  #proceed(): void {
    const clips = this.#clips;
    if (clips && this.#isPlaying) {
      if (this.#sound === "none") this.#passOver(clips);
      // Reading has stopped and gone back to the previous chapter.
      if (clips !== this.#clips) return;
      if (!clips.nodes[this.#index]) {
        this.#endChapter();
        return;
      }
    }
    if (clips && this.#isPlaying) {
      clips.generateFrom(this.#index);
      this.#fillQueue(clips);
      if (this.#sound === "none") this.#startSound(clips);
      // What was generated before the trouble is still played.
      if (this.#sound === "none" && this.#trouble?.isLasting) this.#giveUp(this.#trouble.error);
      if (clips !== this.#clips) return;
    }
    const isPlaying = this.#isPlaying;
    const isWaiting = isPlaying && clips !== null && this.#sound === "none";
    const trouble = isWaiting ? this.#trouble?.error : undefined;
    this.ports.show({ nodes: clips?.nodes ?? null, index: this.#index, isPlaying, isWaiting, trouble });
  }

  #clipCame(): void {
    this.#trouble = undefined;
    this.#hasAnswered = this.#clips?.hasAnswered ?? false;
    this.#proceed();
  }

  #voiceFailed(error: unknown, isLasting: boolean): void {
    this.#trouble = { error, isLasting };
    this.#proceed();
  }

  /** Skips silent and failed sentences. */
  #passOver(clips: ClipList): void {
    let index = this.#index;
    for (let clip = clips.get(index); isMute(clip); clip = clips.get(++index)) {
      if (clip?.kind === "failed" && this.#hasFailed(clip.error, index)) return;
    }
    if (index > this.#index) this.#moveOn(index);
  }

  /** Counts a failure. Returns true if reading has stopped because of it. */
  #hasFailed(error: unknown, index: number): boolean {
    if (this.#failures === 0 && this.#chapter && this.#clips) {
      const before = this.#clips.nodes.slice(0, index).map(({ text }) => text);
      this.#troubleBegan = { chapter: this.#chapter, letters: lettersIn(before) };
    }
    this.#failures += 1;
    if (this.#failures < MOST_FAILURES) return false;
    this.#giveUp(error);
    return true;
  }

  /** Stops reading and goes back to where the failures began. */
  #giveUp(error: unknown): void {
    this.#isPlaying = false;
    this.#silence();
    const began = this.#failures > 0 ? this.#troubleBegan : null;
    if (began && began.chapter !== this.#chapter) this.#load(began.chapter, began.letters);
    else if (began && this.#clips) this.#index = indexAtLetter(this.#clips.nodes, began.letters);
    this.#follow();
    this.ports.giveUp(error);
  }

  /** Queues the clips that follow the current sentence without a gap. */
  #fillQueue(clips: ClipList): void {
    let passed = 0;
    for (let index = (this.#queued.at(-1) ?? this.#index - 1) + 1; passed < MOST_FAILURES; index++) {
      const [clip, node] = [clips.get(index), clips.nodes[index]];
      if (clip?.kind === "file" && node) {
        this.#queued.push(index);
        this.ports.queue.add(mediaIdOf(index), clip.path, node);
        passed = 0;
      } else if (isMute(clip) && this.#queued.length > 0) passed += 1;
      else return;
    }
  }

  #startSound(clips: ClipList): void {
    if (this.#queued.length > 0) {
      this.#sound = "queue";
      this.ports.queue.play();
    } else if (clips.get(this.#index)?.kind === "direct") {
      this.#sound = "voice";
      this.ports.voice.speak(clips.directFrom(this.#index), (error) => this.#sentenceEnded(error));
    }
  }

  #sentenceEnded(error?: unknown): void {
    this.#sound = "none";
    if (error === undefined) this.#failures = 0;
    if (error === undefined || !this.#hasFailed(error, this.#index)) this.#moveOn(this.#index + 1);
    this.#proceed();
  }

  #moveOn(index: number): void {
    const after = this.#index;
    this.#index = index;
    this.#follow(after);
  }

  #follow(after?: number): void {
    if (!this.#chapter || !this.#clips || !this.sentence) return;
    this.ports.book.follow(this.#chapter.index, this.#clips.nodes, this.#index, after);
  }

  #endChapter(): void {
    const to = (this.chapter ?? 0) + 1;
    if (to >= this.ports.book.chapterCount()) {
      this.reset();
      return;
    }
    this.#awaited = to;
    this.#drop(null);
    this.#proceed();
    this.ports.book.requestChapter(to);
  }

  #silence(): void {
    if (this.#sound === "queue") this.ports.queue.pause();
    if (this.#sound === "voice") this.ports.voice.stop();
    this.#sound = "none";
    this.#clips?.pauseRequests();
  }

  #clearQueue(): void {
    if (this.#queued.length > 0) this.ports.queue.clear();
    if (this.#sound === "queue") this.#sound = "none";
    this.#queued = [];
  }
}

const isMute = (clip: Clip | undefined) => clip?.kind === "failed" || clip?.kind === "silent";

/**
 * A position that does not depend on how the text is split into sentences, which multi-role speech does differently.
 */
const lettersIn = (texts: readonly string[]) => lettersOf(texts.join("")).length;

function indexAtLetter(nodes: readonly SpeechNode[], letters: number): number {
  let passed = 0;
  for (const [index, { text }] of nodes.entries()) {
    passed += lettersIn([text]);
    if (passed > letters) return index;
  }
  return nodes.length;
}
