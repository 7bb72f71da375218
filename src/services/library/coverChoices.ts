// The cover that the user has chosen for a book. The choice is synced with the settings, so that all devices can tell
// the chosen picture from older ones.

import { files } from "@/device/storage/files";
import { ConfigService } from "@/kit/settings/configService";
import { COVER_CHOICES, type CoverChoice } from "@/kit/sync/coverTasks";
import { markPending } from "../sync/pendingOnDrive";
import { coverFolder, filesOfBook } from "./libraryFolders";

/** The books whose cover is being changed right now, each with its latest change. */
const changing = new Map<string, Promise<void>>();

/**
 * `change` stores the new file and answers its name, or an empty one to delete the cover. Changes of one book's cover
 * run in turn: each deletes the files of those before it, so two at once would delete each other's.
 */
export async function chooseCover(key: string, change: () => Promise<string>): Promise<void> {
  const earlier = changing.get(key) ?? Promise.resolve();
  const turn = earlier.catch(() => {}).then(() => makeChoice(key, change));
  // Note this first, so that a running sync leaves the cover alone.
  changing.set(key, turn);
  markPending("cover", [key]);
  try {
    await turn;
  } finally {
    if (changing.get(key) === turn) changing.delete(key);
  }
}

async function makeChoice(key: string, change: () => Promise<string>): Promise<void> {
  const name = await change();
  const { size, md5 = "" } = name
    ? await files.info(files.join(coverFolder, name), { md5: true })
    : { size: 0 };
  ConfigService.setObjectConfig(key, { name, size, md5 } satisfies CoverChoice, COVER_CHOICES);
}

export const isCoverChanging = (key: string): boolean => changing.has(key);

export const choiceOf = (key: string): CoverChoice | null =>
  ConfigService.getObjectConfig<CoverChoice | null>(key, COVER_CHOICES, null);

/**
 * Whether a book has another cover than the one that was chosen when a transfer was planned, or is about to get one.
 */
export const hasCoverChangedSince = (key: string, chosen: string | undefined): boolean =>
  isCoverChanging(key) || choiceOf(key)?.md5 !== chosen;

/** Whether this device has the chosen cover. True also when none was chosen. */
export async function hasChosenCover(key: string): Promise<boolean> {
  const choice = choiceOf(key);
  if (!choice?.name) return true;
  const { exists, md5 } = await files.info(files.join(coverFolder, choice.name), { md5: true });
  return exists && md5 === choice.md5;
}

/**
 * Chooses the covers that this device has, wherever they differ from the present choice. Answers the books that have no
 * cover file here, although one was chosen.
 */
export async function preferLocalCovers(keys: readonly string[]): Promise<string[]> {
  const lacking: string[] = [];
  for (const key of keys) {
    if (choiceOf(key) && (await hasChosenCover(key))) continue;
    const [name] = await filesOfBook(coverFolder, key);
    if (name) await chooseCover(key, async () => name);
    else lacking.push(key);
  }
  return lacking;
}
