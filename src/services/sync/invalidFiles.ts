// Finds and deletes files on the drive that belong to no book of any device ("Clear invalid books").

import { files } from "@/device/storage/files";
import type { SyncUtil } from "@/kit/drives/syncUtil";
import { bookKeyOf } from "@/kit/sync/fileTasks";
import { isLiving, type Journal, journalOf, recordPrefix } from "@/kit/sync/journal";
import { stampsIn } from "@/kit/sync/syncLists";
import type { SyncCloud } from "@/kit/sync/syncPorts";
import { BookUtil } from "../library/bookUtil";
import { currentJoins } from "../library/currentJoins";
import { mayHaveMissed } from "../library/leftovers";
import { bookFolder, coverFolder } from "../library/libraryFolders";
import { withLibraryLock } from "../libraryLock";
import { readKeys } from "../records/databaseService";
import { driveCloud, failureOf, type SyncServer, serverCloud } from "./syncClouds";
import { readJournal } from "./syncStorage";

export interface InvalidFiles {
  book: string[];
  cover: string[];
}

/** Rejects when anything cannot be read that might show that a file is still needed. */
export function findInvalidFiles(drive: SyncUtil, server?: SyncServer): Promise<InvalidFiles> {
  return withLibraryLock(() => drive.runBatch(() => find(drive, server)));
}

/**
 * Deletes those of the confirmed files that are still invalid, also on this device. Rejects when one cannot be deleted.
 */
export function deleteInvalidBooksAndCovers(confirmed: InvalidFiles, drive: SyncUtil, server?: SyncServer) {
  return withLibraryLock(async () => {
    const invalid = await find(drive, server);
    let hasFailed = false;
    for (const [folder, local] of [
      ["book", bookFolder],
      ["cover", coverFolder],
    ] as const) {
      for (const name of invalid[folder].filter((name) => confirmed[folder].includes(name))) {
        if (await drive.deleteFile(name, folder)) await files.remove(files.join(local, name));
        else hasFailed = true;
      }
    }
    BookUtil.clearBookNameList();
    if (hasFailed) throw failureOf(drive);
  });
}

async function find(drive: SyncUtil, server?: SyncServer): Promise<InvalidFiles> {
  // Read the listings first, so that they cannot contain a book that is added after the journals were read.
  const [books, covers] = [await drive.listFileInfos("book"), await drive.listFileInfos("cover")];
  const keys = await readKeys("books");
  if (!keys) throw new Error("The table books cannot be read");
  const present = [await readJournal(), await journalIn(server ? serverCloud(server) : driveCloud(drive))];
  // With Veldo Sync, the drive's own journal may be from before, or from devices without Veldo Sync. It is used only
  // for books that the account server's journal does not know.
  const former: Journal = server ? await journalIn(driveCloud(drive)) : new Map();
  // The next sync deletes the files of joined copies, when the drive has those of the books that stay.
  const joins = await currentJoins();
  const lastSyncs = new Map<string, number>();
  for (const [device, time] of [former, ...present].flatMap((journal) => Object.entries(stampsIn(journal))))
    lastSyncs.set(device, Math.max(time, lastSyncs.get(device) ?? 0));
  const isValid = (key: string) => {
    if (joins.has(key) || keys.has(key)) return true;
    const address = recordPrefix("books") + key;
    const known = present.flatMap((journal) => journal.get(address) ?? []);
    if (known.length > 0) return known.some(isLiving);
    const old = former.get(address);
    if (old) return isLiving(old);
    // A new book's file is sent at once. Its device may not have synced since, and may have no copy of the file.
    return [...lastSyncs.values()].some((time) => mayHaveMissed(time, key));
  };
  const invalidOf = (listing: typeof books) =>
    listing.flatMap(({ name, type }) => {
      const key = bookKeyOf(name);
      return type === "file" && key && !isValid(key) ? name : [];
    });
  return { book: invalidOf(books), cover: invalidOf(covers) };
}

/** If the cloud has no journal, one that names the books in its table. */
async function journalIn(cloud: SyncCloud): Promise<Journal> {
  const document = await cloud.getCloudConfig("sync");
  if (document) return journalOf(document);
  const books = await cloud.getCloudDatabase("books");
  return new Map(
    [...(books?.rows.keys() ?? [])].map((key) => [
      recordPrefix("books") + key,
      { operation: "save", time: 0 },
    ]),
  );
}
