// A page turn that the app animates itself: a snapshot of the page covers the web view, the engine turns the page
// beneath it, and then the snapshot moves away, by itself or with the finger. So only the old and the new page are ever
// visible.

import { clamp, type Glide, type TurnStyle } from "./turnStyles";

export type Step = 1 | -1;

/** The layer with the snapshot. */
export interface TurnLayer {
  width: () => number;
  take: () => Promise<boolean>;
  /** Shows the snapshot over the page. Resolves when it is painted. */
  cover: (step: Step) => Promise<void>;
  /** Moves the snapshot to a fraction of the turn: 0 covers the page, 1 is gone. */
  hold: (share: number) => void;
  glide: (glide: Glide) => Promise<void>;
  uncover: () => void;
}

export interface TurnedBook {
  isRightToLeft: () => boolean;
  /** Resolves when the engine has finished, with false if there was no page to turn to. */
  turn: (step: Step) => Promise<boolean>;
}

/**
 * A finger's horizontal movement since touchdown, positive to the right. The last event, when it is lifted, has a
 * `velocity`.
 */
export interface Drag {
  distance: number;
  velocity?: number;
}

interface Finger {
  /** 1 when the page moves out to the right, -1 to the left. */
  side: Step;
  distance: number;
  isFollowed: boolean;
  lift: (velocity: number) => void;
}

const startLength = 30;
/** How long to wait for the snapshot. After a tap the page then turns without animation. */
const patience = { tap: 250, finger: 3_000 };
/** Gives the web view time to paint the page again before the snapshot is removed. */
const paintTime = 300;

const wait = <Value>(time: number, value?: Value) =>
  new Promise<Value | undefined>((resolve) => setTimeout(resolve, time, value));

export class DrawnTurn {
  #isBusy = false;
  #finger: Finger | null = null;
  /** The sum of the steps requested during a turn. */
  #waiting = 0;
  #advance: ReturnType<typeof setTimeout> | undefined;

  constructor(
    private readonly style: TurnStyle,
    private readonly layer: TurnLayer,
    private readonly book: TurnedBook,
  ) {}

  request(step: Step): void {
    if (!this.#isBusy || (this.style.keepsRequests && !this.#finger)) this.#turnNext(step);
  }

  #turnNext(step: Step): void {
    if (this.#isBusy) this.#waiting += step;
    else void this.#run(() => this.#turnTimed(step));
  }

  drag({ distance, velocity }: Drag): void {
    const finger = this.#finger;
    if (finger) {
      finger.distance = distance * finger.side;
      if (finger.isFollowed) this.#follow(finger);
      if (velocity === undefined) return;
      this.#finger = null;
      finger.lift(velocity * finger.side);
      return;
    }
    if (Math.abs(distance) <= startLength) return;
    const side = distance < 0 ? -1 : 1;
    const step = side < 0 === this.book.isRightToLeft() ? -1 : 1;
    if (velocity === undefined) {
      if (!this.#isBusy) void this.#run(() => this.#turnHeld(step, side, distance * side));
    } else if (isFlick(distance * side, velocity * side)) {
      // A swipe that began during the previous turn.
      this.#turnNext(step);
    }
  }

  /** Takes the snapshot for the next turn in advance, when no turn has happened for `delay` milliseconds. */
  prepare(delay: number): void {
    clearTimeout(this.#advance);
    const advance = setTimeout(async () => {
      const isTaken = this.#isBusy || (await this.layer.take());
      // The snapshot view may still be loading.
      if (!isTaken && this.#advance === advance && delay < 10_000) this.prepare(2 * delay);
    }, delay);
    this.#advance = advance;
  }

  close(): void {
    clearTimeout(this.#advance);
    this.#advance = undefined;
    this.#waiting = 0;
  }

  async #run(turn: () => Promise<void>): Promise<void> {
    this.#isBusy = true;
    try {
      await turn();
      while (this.#waiting !== 0) {
        const step = this.#waiting > 0 ? 1 : -1;
        this.#waiting -= step;
        // Of several queued turns, only the last is animated.
        await (this.#waiting === 0 ? this.#turnTimed(step) : this.book.turn(step));
      }
    } finally {
      this.#isBusy = false;
      this.prepare(200);
    }
  }

  async #cover(step: Step, time: number): Promise<boolean> {
    const isTaken = await Promise.race([this.layer.take(), wait(time, false)]);
    if (isTaken) await this.layer.cover(step);
    return !!isTaken;
  }

  async #turnTimed(step: Step): Promise<void> {
    const isCovered = await this.#cover(step, patience.tap);
    await this.book.turn(step);
    if (!isCovered) return;
    await this.layer.glide(this.style.timed);
    this.layer.uncover();
  }

  async #turnHeld(step: Step, side: Step, distance: number): Promise<void> {
    const finger: Finger = { side, distance, isFollowed: false, lift: () => {} };
    const lifted = new Promise<number>((resolve) => {
      finger.lift = resolve;
    });
    this.#finger = finger;
    if (!(await this.#cover(step, patience.finger))) {
      const velocity = await lifted;
      if (isFlick(finger.distance, velocity)) await this.book.turn(step);
      return;
    }
    const hasMoved = await this.book.turn(step);
    finger.isFollowed = true;
    this.#follow(finger);
    const velocity = await lifted;
    const glide = this.style.settle({ distance: finger.distance, velocity, width: this.layer.width() });
    await this.layer.glide(glide);
    // At the end of the book no page was turned, so none is turned back.
    if (glide.to === 0 && hasMoved) await Promise.all([this.book.turn(step > 0 ? -1 : 1), wait(paintTime)]);
    this.layer.uncover();
  }

  /** The page cannot be dragged past its starting position: the page beneath would be the wrong one. */
  #follow({ distance }: Finger): void {
    this.layer.hold(clamp(distance / this.layer.width(), 0, 1));
  }
}

const isFlick = (distance: number, velocity: number) => distance > 90 || velocity > 900;
