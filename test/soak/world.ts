// The simulation's clock and random numbers. Everything that takes time waits here as a step, and the seed decides
// which step runs next.

import { setImmediate } from "node:timers/promises";

interface Step {
  owner: object;
  /** Steps with the same line run in order. */
  line?: string;
  run: () => unknown;
}

export class World {
  private state: number;
  private time = 1_800_000_000_000;
  private steps: Step[] = [];

  constructor(seed: number) {
    this.state = Math.imul(seed, 0x9e3779b1);
  }

  random(): number {
    this.state = (this.state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(this.state ^ (this.state >>> 15), this.state | 1);
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61);
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  }

  chance = (part: number): boolean => this.random() < part;
  pick = <Item>(items: readonly Item[]): Item | undefined => items[Math.floor(this.random() * items.length)];
  /** Each call answers a later millisecond. */
  now = (): number => ++this.time;

  /** Runs the work in one step and answers its result in a later one, so that its owner can be killed in between. */
  later<Result>(owner: object, work: () => Result | Promise<Result>): Promise<Result> {
    return new Promise((resolve) => {
      const run = async () => {
        const end = (async () => work())();
        await end.catch(() => {});
        this.steps.push({ owner, run: () => resolve(end) });
      };
      this.steps.push({ owner, run });
    });
  }

  /** Resolves in a later step. */
  turn(owner: object, line?: string): Promise<void> {
    return new Promise((run) => this.steps.push({ owner, line, run }));
  }

  forget(owner: object): void {
    this.steps = this.steps.filter((step) => step.owner !== owner);
  }

  /** Waits until nothing runs any more without a new step. */
  settle = (): Promise<void> => setImmediate();

  /** Runs one step; false when none waits. */
  async step(): Promise<boolean> {
    await this.settle();
    const picked = this.pick(this.steps);
    const step = picked?.line
      ? this.steps.find(({ owner, line }) => owner === picked.owner && line === picked.line)
      : picked;
    if (!step) return false;
    this.steps.splice(this.steps.indexOf(step), 1);
    await step.run();
    return true;
  }

  /** Runs steps until the work has ended, and answers its result. */
  async until<Result>(work: Promise<Result>): Promise<Result> {
    const ending = { hasEnded: false };
    const end = () => Object.assign(ending, { hasEnded: true });
    work.then(end, end);
    while (!ending.hasEnded && (await this.step()));
    if (!ending.hasEnded) throw new Error("Something waits for ever");
    return work;
  }

  /** Like `until`, but also runs all other steps to the end. */
  async finish<Result>(work: Promise<Result>): Promise<Result> {
    await this.until(work).catch(() => {});
    while (await this.step());
    return work;
  }
}
