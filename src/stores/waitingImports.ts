// Files that are on their way to the add-book sheet. Whoever would put something else on the screen looks here first.

import { useManagerStore } from "./managerStore";

let waiting = 0;

/** `prepare` ends with the open sheet. */
export async function announceImport<T>(prepare: () => Promise<T>): Promise<T> {
  waiting += 1;
  try {
    return await prepare();
  } finally {
    waiting -= 1;
  }
}

export function isImporting(): boolean {
  return waiting > 0 || useManagerStore.getState().addBookConfigs !== null;
}
