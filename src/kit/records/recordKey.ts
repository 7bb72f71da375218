// Keys of new records: their creation time in milliseconds, as text.

let last = 0;

/** Never gives the same key twice, however many records are made within one millisecond. */
export function createKey(now: number = Date.now()): string {
  last = Math.max(now, last + 1);
  return String(last);
}
