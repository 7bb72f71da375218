// Generates keys for new records: the creation time in milliseconds, as text.

let last = 0;

/** Never returns the same key twice, even within one millisecond. */
export function createKey(now: number = Date.now()): string {
  last = Math.max(now, last + 1);
  return String(last);
}
