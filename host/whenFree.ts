// Windows refuses to replace or remove a file while another program has it open, as a virus scanner does with every new
// file for a moment.

import { setTimeout as wait } from "node:timers/promises";
import { hasCode } from "./listen";

const PATIENCE = 1_000;
const PAUSE = 50;

const isInUse = (error: unknown, since: number) =>
  hasCode(error, "EPERM", "EACCES", "EBUSY") && Date.now() - since < PATIENCE;

/** Repeats the operation for a second while the file is in use. */
export async function whenFree<Result>(operation: () => Promise<Result>): Promise<Result> {
  for (const since = Date.now(); ; await wait(PAUSE)) {
    try {
      return await operation();
    } catch (error) {
      if (!isInUse(error, since)) throw error;
    }
  }
}

export function whenFreeSync<Result>(operation: () => Result): Result {
  for (const since = Date.now(); ; Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, PAUSE)) {
    try {
      return operation();
    } catch (error) {
      if (!isInUse(error, since)) throw error;
    }
  }
}
