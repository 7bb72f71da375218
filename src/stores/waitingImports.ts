// Tracks files that are being prepared for the add-book sheet. Check `isImporting` before opening something else.

import { useManagerStore } from "./managerStore";

let waiting = 0;

/** `prepare` resolves when the sheet is open. */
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
