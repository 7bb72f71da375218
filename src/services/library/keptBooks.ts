// Deleted books whose files and notes have been kept. When such a file is added again, the book gets its old key, under
// which everything else still lies.

import { files } from "@/device/storage/files";
import { outsideTrash } from "@/kit/library/trash";
import { compareKeys, keyApart } from "@/kit/records/recordKey";
import { ConfigService, type SyncRecord } from "@/kit/settings/configService";
import { KeyValueStore } from "@/kit/settings/keyValueStore";
import { bookKeyOf } from "@/kit/sync/fileTasks";
import { JOINED_BOOKS, type JoinedBook } from "@/kit/sync/joinedBooks";
import { fieldsOf, isLiving, recordPrefix } from "@/kit/sync/journal";
import { readColumns, readKeys } from "../records/databaseService";
import { finishJoins } from "./joinBooks";
import { bookFolder, entriesOf } from "./libraryFolders";

/** The old keys by MD5, the lowest first: the same file may have been added and deleted several times. */
export type KeptKeys = ReadonlyMap<string, readonly string[]>;

export async function findKeptKeys(added: readonly { md5: string; size: number }[]): Promise<KeptKeys> {
  const deleted = await keptEntries();
  if (deleted.size === 0) return new Map();
  const found = new Map<string, string[]>();
  const wanted = new Set(added.flatMap(({ md5 }) => md5 || []));
  const note = (md5: string, key: string) => {
    if (!wanted.has(md5) || !isOf(md5, key, deleted.get(key))) return;
    found.set(md5, [...(found.get(md5) ?? []), key].sort(compareKeys));
  };
  for (const [key, { md5 }] of deleted) if (md5) note(md5, key);
  // Earlier versions did not note the MD5, but the file may still be here.
  const sizes = new Set(added.map(({ size }) => size));
  for (const { name, size } of await entriesOf(bookFolder)) {
    const key = bookKeyOf(name) ?? "";
    if (!sizes.has(size) || !deleted.has(key) || deleted.get(key)?.md5) continue;
    note((await files.info(files.join(bookFolder, name), { md5: true })).md5 ?? "", key);
  }
  return found;
}

/** Of two books that have had one key, only one was deleted. */
const isOf = (md5: string, key: string, { apart }: Partial<SyncRecord> = {}): boolean =>
  apart === undefined || apart === keyApart(key, md5);

/** What the journal says of them, by key. A copy that was joined into another book has nothing left of its own. */
async function keptEntries(): Promise<ReadonlyMap<string, SyncRecord>> {
  const prefix = recordPrefix("books");
  const entries = new Map<string, SyncRecord>();
  for (const [address, text] of Object.entries(KeyValueStore.textsOf("syncRecord"))) {
    if (!address.startsWith(prefix) || !text.includes('"keepsFile"')) continue;
    const entry: SyncRecord = JSON.parse(text);
    if (!isLiving(entry)) entries.set(fieldsOf(address).key, entry);
  }
  if (entries.size === 0) return entries;
  const present = await readKeys("books");
  const joined = ConfigService.getAllObjectConfig<JoinedBook>(JOINED_BOOKS);
  for (const key of entries.keys()) {
    // One that went into a younger book can have been added again since, by a device that did not know.
    const isCopy = compareKeys(joined[key]?.into ?? key, key) < 0;
    if (!present || present.has(key) || isCopy) entries.delete(key);
  }
  return entries;
}

/** Brings what lies under the other old keys to the book that has got the first one. */
export async function joinKept([key = "", ...others]: readonly string[], md5: string): Promise<void> {
  if (others.length === 0) return;
  for (const other of others)
    ConfigService.setObjectConfig(other, { into: key, md5 } satisfies JoinedBook, JOINED_BOOKS);
  await finishJoins();
}

/**
 * A device that had not heard of the deletion has given the same file a new key. Its book gets what lies under the old
 * one, as if the file had been added here.
 */
export async function joinKeptWithBooks(): Promise<void> {
  const deleted = await keptEntries();
  if (deleted.size === 0) return;
  const books = await readColumns("books", ["key", "md5"], "SELECT key, md5 FROM books WHERE md5 <> ''");
  const listed = new Set(outsideTrash(books.map(({ key }) => key)));
  const added = new Map(books.flatMap(({ key, md5 }) => (listed.has(key) ? [[md5, key]] : [])));
  let isAny = false;
  for (const [key, entry] of deleted) {
    const { md5 = "" } = entry;
    const into = added.get(md5);
    const known = ConfigService.getObjectConfig<JoinedBook | null>(key, JOINED_BOOKS, null);
    if (into === undefined || known?.into === into || !isOf(md5, key, entry)) continue;
    ConfigService.setObjectConfig(key, { into, md5 } satisfies JoinedBook, JOINED_BOOKS);
    isAny = true;
  }
  if (isAny) await finishJoins();
}
