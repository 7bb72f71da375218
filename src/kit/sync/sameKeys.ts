// Earlier versions of the app could give two books the same key on two devices. When these meet, they have to be told
// apart before anything is taken from the cloud.

import type { StoredRow } from "../records/recordRows";
import type { BookIdentity } from "../records/records";
import { isCreatedTwice, isLiving, type Journal, recordPrefix, settingKey } from "./journal";

export interface SameKeys {
  /** Whether this device's book is another one than the cloud's with the same key. */
  isOther(book: BookIdentity): boolean;
  /** Whether a record may belong to either of two such books. */
  isShared(journalKey: string): boolean;
}

/** Undefined when no two books can have the same key. Reads the cloud's books only if they are needed. */
export async function findSameKeys(
  { own, theirs }: { own: Journal; theirs: Journal },
  deviceId: string,
  readBooks: () => Promise<ReadonlyMap<string, StoredRow>>,
): Promise<SameKeys | undefined> {
  const books = recordPrefix("books");
  const stamps = settingKey("objectConfig", "cloudSyncTime", "");
  const stampsIn = (journal: Journal) => [...journal.keys()].filter((key) => key.startsWith(stamps));
  const isFirst = !theirs.has(stamps + deviceId);
  const hasSynced = stampsIn(own).length > 0;
  const unsure = new Set<string>();
  const others = new Set<string>();
  for (const [journalKey, entry] of own) {
    const theirEntry = journalKey.startsWith(books) ? theirs.get(journalKey) : undefined;
    if (!theirEntry || !isLiving(entry)) continue;
    const key = journalKey.slice(books.length);
    if (isLiving(theirEntry)) {
      if (isFirst || isCreatedTwice(entry, theirEntry)) unsure.add(key);
    } else if (!hasSynced && entry.operation === "save") {
      // Nobody can have deleted a book that has never left this device.
      others.add(key);
    }
  }
  if (unsure.size + others.size === 0) return undefined;
  const rows = unsure.size > 0 ? await readBooks() : new Map<string, StoredRow>();
  // As long as there are devices that this one has never heard of, all that it has is its own.
  const isNew = stampsIn(theirs).some((key) => !own.has(key));
  return {
    isOther: (book) =>
      others.has(book.key) || (unsure.has(book.key) && isDifferent(book, rows.get(book.key))),
    isShared: (journalKey) => !isNew && theirs.has(journalKey),
  };
}

/** A missing MD5 is added later on each device, from its own file. So the same path counts as the same book. */
const isDifferent = ({ md5, path }: BookIdentity, row: StoredRow | undefined): boolean =>
  !!row && !!md5 && !!row.md5 && row.md5 !== md5 && (!path || row.path !== path);
