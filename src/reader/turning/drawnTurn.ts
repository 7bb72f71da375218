// A turn that the app draws. A still picture of the page covers the web view, the engine turns the page beneath it, and
// only then does the picture move away: by itself, or under a finger. So no page is ever seen that is not the one that
// is left or the one that comes.

import { clamp, type Glide, type TurnStyle } from "./turnStyles";

export type Step = 1 | -1;

/** What the screen does with the picture. */
export interface TurnLayer {
  width: () => number;
  take: () => Promise<boolean>;
  /** Lays the picture over the page; done when it is seen. */
  cover: (step: Step) => Promise<void>;
  /** From 0, where the picture covers the page, to 1, where it has gone. */
  hold: (share: number) => void;
  glide: (glide: Glide) => Promise<void>;
  uncover: () => void;
}

export interface TurnedBook {
  isRightToLeft: () => boolean;
  /** Done when the engine is; answers whether another page stands there now. */
  turn: (step: Step) => Promise<boolean>;
}

/** A finger on the page: how far it is to the right of where it came down. `velocity` comes when it is lifted. */
export interface Drag {
  distance: number;
  velocity?: number;
}

interface Finger {
  /** 1 where the page leaves to the right. */
  side: Step;
  distance: number;
  isFollowed: boolean;
  lift: (velocity: number) => void;
}

const startLength = 30;
/** A tap does not wait longer for the picture, and turns without it. A finger that holds the page does. */
const patience = { tap: 250, finger: 3_000 };
/** The page that was turned back to is painted before the picture goes. */
const paintTime = 300;

const wait = <Value>(time: number, value?: Value) =>
  new Promise<Value | undefined>((resolve) => setTimeout(resolve, time, value));

export class DrawnTurn {
  #isBusy = false;
  #finger: Finger | null = null;
  /** Steps that were asked for during a turn, added up. */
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
      // It began while the turn before was still under way.
      this.#turnNext(step);
    }
  }

  /** Takes the picture for the next turn in advance, once the reader rests. */
  prepare(delay: number): void {
    clearTimeout(this.#advance);
    const advance = setTimeout(async () => {
      const isTaken = this.#isBusy || (await this.layer.take());
      // What draws it may still be loading.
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
        // Who is that quick sees only the last turn drawn.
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
    // At an end of the book there is nothing to take back.
    if (glide.to === 0 && hasMoved) await Promise.all([this.book.turn(step > 0 ? -1 : 1), wait(paintTime)]);
    this.layer.uncover();
  }

  /** Not beyond where it came down: there the page beneath would be the wrong one. */
  #follow({ distance }: Finger): void {
    this.layer.hold(clamp(distance / this.layer.width(), 0, 1));
  }
}

const isFlick = (distance: number, velocity: number) => distance > 90 || velocity > 900;
