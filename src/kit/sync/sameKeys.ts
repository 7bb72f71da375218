// Earlier versions of the app could give two books the same key on two devices. When these meet, they have to be told
// apart before anything is taken from the cloud. So the journals say for such a key which book it means: they name the
// key that this book would get if it had to give way (`keyApart`).
//
// What belongs to a book can arrive before it, and then also beside another one with the same key.

import { mayBeShared } from "../records/recordKey";
import type { StoredRow } from "../records/recordRows";
import type { BookIdentity } from "../records/records";
import type { SyncRecord } from "../settings/configService";
import { isCreatedTwice, isLiving, type Journal, recordPrefix, settingKey } from "./journal";

interface Journals {
  own: Journal;
  theirs: Journal;
}

/** Whether a book of this device is another one than the cloud's with the same key. */
export type IsOther = (book: BookIdentity) => boolean;

/** Undefined when no two books can have the same key. Reads the cloud's books only if they are needed. */
export async function findSameKeys(
  { own, theirs }: Journals,
  deviceId: string,
  readBooks: () => Promise<ReadonlyMap<string, StoredRow>>,
): Promise<IsOther | undefined> {
  const books = recordPrefix("books");
  const stamps = settingKey("objectConfig", "cloudSyncTime", "");
  const isFirst = !theirs.has(stamps + deviceId);
  const hasSynced = [...own.keys()].some((key) => key.startsWith(stamps));
  const unsure = new Set<string>();
  const others = new Set<string>();
  for (const [journalKey, entry] of own) {
    const theirEntry = journalKey.startsWith(books) ? theirs.get(journalKey) : undefined;
    if (!theirEntry || !isLiving(entry)) continue;
    const key = journalKey.slice(books.length);
    const areNamed = !!entry.apart && !!theirEntry.apart;
    const differ = areNamed && entry.apart !== theirEntry.apart;
    if (isLiving(theirEntry)) {
      if (differ || (!areNamed && (isFirst || isCreatedTwice(entry, theirEntry)))) unsure.add(key);
    } else if (differ || (!hasSynced && entry.operation === "save")) {
      // Nobody can have deleted a book that has never left this device.
      others.add(key);
    }
  }
  if (unsure.size + others.size === 0) return undefined;
  const rows = unsure.size > 0 ? await readBooks() : new Map<string, StoredRow>();
  return (book) => others.has(book.key) || (unsure.has(book.key) && isDifferent(book, rows.get(book.key)));
}

/** A missing MD5 is added later on each device, from its own file. So the same path counts as the same book. */
const isDifferent = ({ md5, path }: BookIdentity, row: StoredRow | undefined): boolean =>
  !!row && !!md5 && !!row.md5 && row.md5 !== md5 && (!path || row.path !== path);

/** Whether a record came without its book, and the cloud's journal is by a device that knows it. */
export const hasFoundBook = (entry: SyncRecord, theirs: SyncRecord | undefined): boolean =>
  entry.apart === "" && !!theirs && theirs.apart !== "" && theirs.time >= entry.time;

/**
 * The entry of a note, a bookmark or a word from the cloud, which can arrive before its book. It keeps the name of that
 * book unless this device has the same under the key.
 */
export function withBook(entry: SyncRecord, bookKey: unknown, { own, theirs }: Journals): SyncRecord {
  if (typeof bookKey !== "string" || !mayBeShared(bookKey)) return entry;
  const journalKey = recordPrefix("books") + bookKey;
  const book = theirs.get(journalKey);
  const apart = entry.apart ?? (book ? book.apart : "");
  return { ...entry, apart: apart === own.get(journalKey)?.apart ? undefined : apart };
}
