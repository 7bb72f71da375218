// Books and covers on the drive that belong to no book of any device.

import { files } from "@/device/storage/files";
import type { SyncUtil } from "@/kit/drives/syncUtil";
import { bookKeyOf } from "@/kit/sync/fileTasks";
import { isLiving, type Journal, journalOf, recordPrefix } from "@/kit/sync/journal";
import type { SyncCloud } from "@/kit/sync/syncPorts";
import { BookUtil } from "../library/bookUtil";
import { bookFolder, coverFolder } from "../library/libraryFolders";
import { withLibraryLock } from "../libraryLock";
import { readKeys } from "../records/databaseService";
import { driveCloud, failureOf, type SyncServer, serverCloud } from "./syncClouds";
import { readJournal } from "./syncStorage";

export interface InvalidFiles {
  book: string[];
  cover: string[];
}

/** Rejects when anything that could speak for a file cannot be read. */
export function findInvalidFiles(drive: SyncUtil, server?: SyncServer): Promise<InvalidFiles> {
  return withLibraryLock(() => drive.runBatch(() => find(drive, server)));
}

/** Of these names, what is still invalid goes from the drive and the device. Rejects when one of them stays. */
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
  // The listings first: a book that comes later than they do is not among them.
  const [books, covers] = [await drive.listFileInfos("book"), await drive.listFileInfos("cover")];
  const keys = await readKeys("books");
  if (!keys) throw new Error("The table books cannot be read");
  const present = [await readJournal(), await journalIn(server ? serverCloud(server) : driveCloud(drive))];
  // With Veldo Sync, the drive may still hold a library from before, or that of other devices. The present one decides
  // where it knows the book.
  const former: Journal = server ? await journalIn(driveCloud(drive)) : new Map();
  const isValid = (key: string) => {
    const address = recordPrefix("books") + key;
    const known = present.flatMap((journal) => journal.get(address) ?? []);
    return keys.has(key) || (known.length > 0 ? known.some(isLiving) : isLiving(former.get(address)));
  };
  const invalidOf = (listing: typeof books) =>
    listing.flatMap(({ name, type }) => {
      const key = bookKeyOf(name);
      return type === "file" && key && !isValid(key) ? name : [];
    });
  return { book: invalidOf(books), cover: invalidOf(covers) };
}

/** Of files without a journal, only the books. */
async function journalIn(cloud: SyncCloud): Promise<Journal> {
  const document = await cloud.getCloudConfig("sync");
  if (document) return journalOf(document);
  const books = await cloud.getCloudDatabase("books");
  return new Map(
    [...(books?.keys() ?? [])].map((key) => [recordPrefix("books") + key, { operation: "save", time: 0 }]),
  );
}
