// The read-aloud player: presses, chapters and the audio player's events go in, commands come out through its ports.
// Nothing in here waits. Every event changes the state and calls `#proceed`, which does what that state asks for; so a
// clip that comes late finds the pause, the jump or the closed book that came before it.

import { lettersOf } from "@/kit/text/sentences";
import { type Clip, ClipList, type ClipSource, type SpeechNode } from "./clipList";

export interface Chapter {
  /** Its place among the book's documents. */
  index: number;
  /** Its sentences, by paragraph. */
  blocks: readonly (readonly string[])[];
}

/** What the sheet shows. */
export interface PlayerView {
  /** Null while there is no list yet. */
  nodes: readonly SpeechNode[] | null;
  index: number;
  isPlaying: boolean;
  /** For the sound of the current sentence. */
  isWaiting: boolean;
  /** Why the voice had to be asked again for it. */
  trouble?: unknown;
}

export interface PlayerPorts extends ClipSource {
  /** The audio player. It answers with `clipBegan`, `queueEnded` and `clipFailed`. */
  queue: {
    add(mediaId: string, path: string, node: SpeechNode): void;
    skipTo(position: number): void;
    play(): void;
    pause(): void;
    clear(): void;
    /** The reading has ended. */
    release(): void;
  };
  /** The device's own voice says the first of these, and may prepare for the others. After `stop` it calls nothing back. */
  voice: { speak(nodes: readonly SpeechNode[], onEnd: (error?: unknown) => void): void; stop(): void };
  book: {
    chapterCount(): number;
    /** Asks for a chapter's text, by default the one on show. The answer is `offer`. */
    ask(chapter?: number): void;
    /** Shows a sentence. `after`: reading has come there by itself, from that one. */
    follow(chapter: number, nodes: readonly SpeechNode[], index: number, after?: number): void;
    /** Marks a sentence if it is on the page, and turns no page. */
    mark(node: SpeechNode): void;
  };
  /** Never rejects. */
  makeNodes(chapter: Chapter): Promise<SpeechNode[]>;
  show(view: PlayerView): void;
  /** The voice fails at every sentence, and reading has paused. */
  giveUp(error: unknown): void;
}

/** So many in a row are not bad luck: passing over them all would race through the book. */
const MOST_FAILURES = 5;

const mediaIdOf = (index: number) => `audio-${index}`;

export class Player {
  /** The book has offered this place, and nobody has played or chosen anything there yet. */
  isUntouched = true;
  #chapter: Chapter | null = null;
  /** Null while the chapter's nodes are made. */
  #clips: ClipList | null = null;
  /** Until then: so many letters stand before the sentence to begin with. */
  #start = 0;
  /** Between two chapters: the one that is asked for. */
  #awaited: number | undefined;
  #index = 0;
  #isPlaying = false;
  #sound: "none" | "queue" | "voice" = "none";
  /** The sentences in the audio player's queue. Unless it is empty, the current one is its active item. */
  #queued: number[] = [];
  #failures = 0;
  /** Where the first of these was, which may have been in the chapter before. */
  #troubleBegan: { chapter: Chapter; letters: number } | null = null;
  /** The voice's last failure, until it answers again. */
  #trouble: unknown;
  /** The voice has made a sound: it is loaded. */
  #hasAnswered = false;
  /** Stands for the latest making of nodes. */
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
    this.#clips?.forgive();
    this.#follow();
    this.#proceed();
    if (!this.#chapter) this.ports.book.ask(this.#awaited);
  }

  pause(): void {
    if (!this.#isPlaying) return;
    this.#isPlaying = false;
    this.#silence();
    this.#proceed();
  }

  /** Ends the reading and forgets its place. */
  reset(): void {
    this.#isPlaying = false;
    this.#awaited = undefined;
    this.#drop(null);
    this.ports.queue.release();
    this.#proceed();
  }

  /** The listener has chosen a sentence. */
  select(index: number): void {
    if (!this.#clips?.nodes[index]) return;
    this.isUntouched = false;
    this.#silence();
    this.#index = index;
    this.#failures = 0;
    this.#clips.forgive();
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
    // A sentence without a sound would lead straight back here.
    let index = this.#index - 1;
    while (index > 0 && this.#clips?.get(index)?.kind === "silent") index--;
    this.select(Math.max(index, 0));
  }

  /**
   * The book tells which chapter it shows, and with which of its sentences the page begins. It does so for many reasons:
   * the chapter that is being read, or has just been, only counts when the user has `isMoved` to another place.
   */
  offer(chapter: Chapter, start: number, isMoved = false): void {
    const isKnown = chapter.index === this.chapter || chapter.index + 1 === this.#awaited;
    if (isKnown && !isMoved) return;
    const isNext = chapter.index === this.#awaited && !isMoved;
    this.#awaited = undefined;
    this.isUntouched = !this.#isPlaying;
    this.#load(chapter, isNext ? 0 : lettersIn(chapter.blocks.flat().slice(0, start)));
  }

  /** Voice or speed have changed: the same sentence, with new clips. */
  refresh(): void {
    if (!this.#chapter) return;
    this.#hasAnswered = false;
    const before = this.#clips?.nodes.slice(0, this.#index).map(({ text }) => text);
    this.#load(this.#chapter, before ? lettersIn(before) : this.#start);
  }

  /** The book's page has lost its mark. */
  openedAnew(): void {
    if (!this.isUntouched && this.sentence) this.ports.book.mark(this.sentence);
  }

  /** The audio player has gone on to its next item by itself. */
  clipBegan(mediaId: string): void {
    const index = this.#queued.find((queued) => mediaIdOf(queued) === mediaId);
    if (index === undefined) return;
    // A clip's end may be told after the pause that met it.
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
    this.#clips?.spoil(this.#index, error);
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
      // Reading was given up, and is back in the chapter before.
      if (clips !== this.#clips) return;
      if (!clips.nodes[this.#index]) {
        this.#endChapter();
        return;
      }
    }
    if (clips && this.#isPlaying) {
      clips.want(this.#index);
      this.#fillQueue(clips);
      if (this.#sound === "none") this.#startSound(clips);
    }
    const isPlaying = this.#isPlaying;
    const isWaiting = isPlaying && clips !== null && this.#sound === "none";
    const trouble = isWaiting ? this.#trouble : undefined;
    this.ports.show({ nodes: clips?.nodes ?? null, index: this.#index, isPlaying, isWaiting, trouble });
  }

  #clipCame(): void {
    this.#trouble = undefined;
    this.#hasAnswered = this.#clips?.hasAnswered ?? false;
    this.#proceed();
  }

  /** Nobody is told while sentences are left that have their sound. */
  #voiceFailed(error: unknown, isLasting: boolean): void {
    this.#trouble = error;
    if (isLasting && this.#isPlaying && this.#sound === "none") this.#giveUp(error);
    this.#proceed();
  }

  /** Goes to the first sentence from here that has a sound or may still get one. */
  #passOver(clips: ClipList): void {
    let index = this.#index;
    for (let clip = clips.get(index); isMute(clip); clip = clips.get(++index)) {
      if (clip?.kind === "failed" && this.#hasFailed(clip.error, index)) return;
    }
    if (index > this.#index) this.#moveOn(index);
  }

  /** Answers whether that was one too many: reading has then been given up. */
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

  /** Reading pauses where the trouble began. */
  #giveUp(error: unknown): void {
    this.#isPlaying = false;
    this.#silence();
    const began = this.#failures > 0 ? this.#troubleBegan : null;
    if (began && began.chapter !== this.#chapter) this.#load(began.chapter, began.letters);
    else if (began && this.#clips) this.#index = indexAtLetter(this.#clips.nodes, began.letters);
    this.#follow();
    this.ports.giveUp(error);
  }

  /** The queue holds the files from the current sentence on, as far as they are there without a gap. */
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
    this.ports.book.ask(to);
  }

  #silence(): void {
    if (this.#sound === "queue") this.ports.queue.pause();
    if (this.#sound === "voice") this.ports.voice.stop();
    this.#sound = "none";
    this.#clips?.rest();
  }

  #clearQueue(): void {
    if (this.#queued.length > 0) this.ports.queue.clear();
    if (this.#sound === "queue") this.#sound = "none";
    this.#queued = [];
  }
}

const isMute = (clip: Clip | undefined) => clip?.kind === "failed" || clip?.kind === "silent";

/** A place that holds however a chapter is cut into sentences: the roles' speeches are cut in their own way. */
const lettersIn = (texts: readonly string[]) => lettersOf(texts.join("")).length;

function indexAtLetter(nodes: readonly SpeechNode[], letters: number): number {
  let passed = 0;
  for (const [index, { text }] of nodes.entries()) {
    passed += lettersIn([text]);
    if (passed > letters) return index;
  }
  return nodes.length;
}
