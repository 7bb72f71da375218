// Work on any number of books at once. It goes in portions, between which the screen is drawn, and reads each list and
// folder once a portion at most.

import { files } from "@/device/storage/files";
import { DatabaseService } from "../records/databaseService";
import { oweDrive } from "../sync/driveDebts";
import { deleteFromDrive, sendCovers } from "../sync/fileTransfers";
import { forgetBooks } from "./bookUtil";
import { chooseCover } from "./coverChoices";
import { CoverUtil, coverName } from "./coverUtil";
import { coverFolder } from "./libraryFolders";

/** Gets how many are done. */
export type OnProgress = (done: number) => void;

const RECORDS_AT_ONCE = 200;
const FILES_AT_ONCE = 6;

async function inPortions<Item>(
  items: readonly Item[],
  size: number,
  work: (portion: Item[], done: number) => Promise<unknown>,
) {
  for (let at = 0; at < items.length; at += size) await work(items.slice(at, at + size), at);
}

/** The names of the covers on this device, by the key of their book. */
async function coversByKey(): Promise<Map<string, string[]>> {
  const covers = new Map<string, string[]>();
  for (const name of await CoverUtil.getLocalCoverList()) {
    const [key = ""] = name.split(".");
    covers.set(key, [...(covers.get(key) ?? []), name]);
  }
  return covers;
}

async function removeCovers(names: readonly string[]): Promise<void> {
  if (names.length > 0) await files.removeAll(names.map((name) => files.join(coverFolder, name)));
}

/**
 * Takes books out of the library with their covers; their files, notes and bookmarks stay. A book's record goes before
 * all else of it, so it is whole or gone whenever the app ends. Rejects at the first portion that cannot be deleted.
 */
export async function deleteBooks(keys: readonly string[], onProgress: OnProgress): Promise<void> {
  const covers = await coversByKey();
  const deleted: string[] = [];
  try {
    await inPortions(keys, RECORDS_AT_ONCE, async (portion, done) => {
      onProgress(done);
      oweDrive("cover", portion);
      if (!(await DatabaseService.deleteRecords(portion, "books"))) throw new Error("The records stay");
      forgetBooks(portion, ["recordLocation", "ttsLocation"]);
      deleted.push(...portion);
      await removeCovers(portion.flatMap((key) => covers.get(key) ?? []));
    });
  } finally {
    // Nobody waits for the drive.
    if (deleted.length > 0) void deleteFromDrive(deleted);
  }
}

/** Gives all these books the same picture. */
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
      await removeCovers((covers.get(key) ?? []).filter((other) => other !== name));
      return name;
    });
    changed.push(key);
  };
  try {
    await inPortions(keys, FILES_AT_ONCE, (portion, done) => {
      onProgress(done);
      return Promise.all(portion.map(change));
    });
  } finally {
    if (changed.length > 0) void sendCovers(changed);
  }
}
