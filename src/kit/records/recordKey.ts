// Keys of records: the creation time in milliseconds, followed by random digits, so that two devices that create records
// at the same moment give them different keys. Keys sort as texts by their time, also beside those of earlier versions,
// which are only the time.

const TIME_DIGITS = 13;
const RANDOM_DIGITS = 7;

let last = 0;

/** Never returns the same time twice, so keys that one device creates sort in the order of their creation. */
export function createKey(now: number = Date.now()): string {
  last = Math.max(now, last + 1);
  const random = Math.floor(Math.random() * 10 ** RANDOM_DIGITS);
  return `${last}${String(random).padStart(RANDOM_DIGITS, "0")}`;
}

/** For a book whose key another book has, too: a key of the same time, which depends only on the book's MD5. */
export function keyApart(key: string, md5: string): string {
  const digits = [...md5].reduce((sum, digit) => (sum * 31 + digit.charCodeAt(0)) % 10 ** RANDOM_DIGITS, 0);
  return key.slice(0, TIME_DIGITS) + String(digits).padStart(RANDOM_DIGITS, "0");
}

/** Whether an earlier version of the app chose the key: it could be the same on two devices. */
export const mayBeShared = (key: string): boolean => key.length === TIME_DIGITS;

/** For those of these books whose keys others may have, too: the keys that they would get then. */
export function keysApart(books: readonly { key: string; md5: string }[]): ReadonlyMap<string, string> {
  const known = books.filter(({ key, md5 }) => md5 && mayBeShared(key));
  return new Map(known.map(({ key, md5 }) => [key, keyApart(key, md5)]));
}

/** The key that a book with a `keyApart` has had before. */
export const formerKey = (key: string): string => key.slice(0, TIME_DIGITS);

/** When a record was created, in milliseconds. */
export const timeOfKey = (key: string): number => Number(key.slice(0, TIME_DIGITS));

/** Sorts keys by their time, the oldest first. */
export const compareKeys = (one: string, other: string): number =>
  timeOfKey(one) - timeOfKey(other) || (one < other ? -1 : Number(one > other));
