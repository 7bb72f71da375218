// Turns for large bodies and replies, which lie several times in memory until they are done with: an account has one at
// a time, and all together are hardly more than the largest one. The others wait before their body is read.

import { type Call, LARGEST_BODY, MB, Refusal } from "./api";

const LARGE = 2 * MB;
/** Milliseconds. An app that hears nothing for two minutes gives up, and part of these it needs for sending. */
const PATIENCE = 60_000;

/** Seconds for which a turn may be slow, and what it then has to have moved in each second while others wait. */
const GRACE = 20;
const LEAST_SPEED = 250_000;

type Transfer = Pick<Call, "onEnd" | "isMoving" | "moved" | "hangUp">;

interface Turn {
  account: string;
  size: number;
  begin: () => void;
}

export class LargeTurns {
  private running: Turn[] = [];
  private waiting: Turn[] = [];

  /** Waits for the account's turn with something of this size. It lasts until the call has its whole reply. */
  async take(call: Transfer, account: string, size: number): Promise<void> {
    if (size <= LARGE) return;
    await new Promise<void>((done, refuse) => {
      let watch: ReturnType<typeof setInterval> | undefined;
      const begin = () => {
        watch = setInterval(this.speedCheck(call), 1_000);
        done();
      };
      const turn = { account, size, begin };
      const leave = () => {
        clearTimeout(timer);
        clearInterval(watch);
        this.running = this.running.filter((other) => other !== turn);
        this.waiting = this.waiting.filter((other) => other !== turn);
        this.beginNext();
      };
      const timer = setTimeout(() => {
        if (this.running.includes(turn)) return;
        leave();
        refuse(
          new Refusal(429, "The server is busy with other large transfers. Try again in a few minutes."),
        );
      }, PATIENCE);
      call.onEnd(leave);
      this.waiting.push(turn);
      this.beginNext();
    });
  }

  /** To be called every second. A sender of single bytes would otherwise keep all others waiting. */
  private speedCheck(call: Transfer): () => void {
    const before = call.moved;
    let seconds = 0;
    return () => {
      if (call.isMoving) seconds += 1;
      const isSlow = call.moved - before < LEAST_SPEED * (seconds - GRACE);
      if (isSlow && this.waiting.length > 0) call.hangUp();
    };
  }

  private beginNext(): void {
    for (const turn of this.waiting) {
      if (this.running.some(({ account }) => account === turn.account)) continue;
      // Whoever has waited longest is not overtaken by smaller ones.
      const size = this.running.reduce((sum, other) => sum + other.size, turn.size);
      if (this.running.length > 0 && size > LARGEST_BODY) return;
      this.running.push(turn);
      this.waiting = this.waiting.filter((other) => other !== turn);
      turn.begin();
    }
  }
}
