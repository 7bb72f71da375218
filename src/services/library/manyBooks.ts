// Operations on many books. They run in batches, so that the app stays responsive, and read each list and folder at
// most once for each batch.

import { files } from "@/device/storage/files";
import { DatabaseService } from "../records/databaseService";
import { deleteFromDrive, sendCovers } from "../sync/fileTransfers";
import { markPending } from "../sync/pendingOnDrive";
import { forgetBooks } from "./bookUtil";
import { choiceOf, chooseCover } from "./coverChoices";
import { CoverUtil, coverName } from "./coverUtil";
import { rememberFilesOf } from "./deletedFiles";
import { coverFolder } from "./libraryFolders";

/** Called with the number of books that are done. */
export type OnProgress = (done: number) => void;

const RECORD_BATCH_SIZE = 200;
const FILE_BATCH_SIZE = 6;

async function inBatches<Item>(
  items: readonly Item[],
  size: number,
  work: (batch: Item[], done: number) => Promise<unknown>,
) {
  for (let at = 0; at < items.length; at += size) await work(items.slice(at, at + size), at);
}

/** File names of the covers on this device, by book key. */
async function coversByKey(): Promise<Map<string, string[]>> {
  const covers = new Map<string, string[]>();
  for (const name of await CoverUtil.getLocalCoverList()) {
    const [key = ""] = name.split(".");
    covers.set(key, [...(covers.get(key) ?? []), name]);
  }
  return covers;
}

/** The user may have picked one for this book alone since all were listed. */
function coversNow(key: string, listed: ReadonlyMap<string, string[]>): string[] {
  const names = listed.get(key) ?? [];
  const chosen = choiceOf(key)?.name;
  return chosen && !names.includes(chosen) ? [...names, chosen] : names;
}

async function removeCovers(names: readonly string[]): Promise<void> {
  if (names.length > 0) await files.removeAll(names.map((name) => files.join(coverFolder, name)));
}

/**
 * Deletes books and their covers from the library; book files, notes and bookmarks are kept, on all devices. A book's record is deleted
 * first, so a book is never half deleted, even if the app is killed. Rejects at the first batch that fails.
 */
export async function deleteBooks(keys: readonly string[], onProgress: OnProgress): Promise<void> {
  const covers = await coversByKey();
  const deleted: string[] = [];
  try {
    await inBatches(keys, RECORD_BATCH_SIZE, async (batch, done) => {
      onProgress(done);
      markPending("cover", batch);
      await rememberFilesOf(batch);
      if (!(await DatabaseService.deleteRecords(batch, "books", { keepsFile: true })))
        throw new Error("The records stay");
      const names = batch.flatMap((key) => coversNow(key, covers));
      // The place in the book stays with its notes, for whoever adds it again.
      forgetBooks(batch, ["returnLocation", "ttsLocation"]);
      deleted.push(...batch);
      await removeCovers(names);
    });
  } finally {
    // Runs in the background; the caller does not wait for the drive.
    if (deleted.length > 0) void deleteFromDrive(deleted);
  }
}

/** Sets the same cover for all of these books. */
export async function changeCovers(
  keys: readonly string[],
  picture: string,
  onProgress: OnProgress,
): Promise<void> {
  const covers = await coversByKey();
  const changed: string[] = [];
  const change = async (key: string) => {
    await chooseCover(key, async () => {
      const name = coverName(key, picture);
      await files.copy(picture, files.join(coverFolder, name));
      await removeCovers(coversNow(key, covers).filter((other) => other !== name));
      return name;
    });
    changed.push(key);
  };
  try {
    await inBatches(keys, FILE_BATCH_SIZE, (batch, done) => {
      onProgress(done);
      return Promise.all(batch.map(change));
    });
  } finally {
    if (changed.length > 0) void sendCovers(changed);
  }
}
