// Records which cover the user has chosen for a book. The choice is synced with the settings, so that other devices can
// tell the current cover from older ones.

import { files } from "@/device/storage/files";
import { ConfigService } from "@/kit/settings/configService";
import { COVER_CHOICES, type CoverChoice } from "@/kit/sync/coverTasks";
import { debtsIn, oweDrive } from "../sync/driveDebts";
import { coverFolder, filesOfBook } from "./libraryFolders";

/** Books whose cover is just being changed by the user. */
const changing = new Set<string>();

/** Changes a book's cover. `change` writes the new file and returns its name, or "" to remove the cover. */
export async function chooseCover(key: string, change: () => Promise<string>): Promise<void> {
  // Marked first, so that a running sync does not touch this cover.
  changing.add(key);
  oweDrive("cover", [key]);
  try {
    const name = await change();
    const { size, md5 = "" } = name
      ? await files.info(files.join(coverFolder, name), { md5: true })
      : { size: 0 };
    ConfigService.setObjectConfig(key, { name, size, md5 } satisfies CoverChoice, COVER_CHOICES);
  } finally {
    changing.delete(key);
  }
}

export const isCoverChanging = (key: string): boolean => changing.has(key);

/**
 * Whether the user has changed the cover since the given entry in the list of pending uploads (`driveDebts.ts`) was
 * read.
 */
export const hasCoverChangedSince = (key: string, debt: string | undefined): boolean =>
  isCoverChanging(key) || debtsIn("cover").get(key) !== debt;

/** Whether this device has the chosen cover. Also true if the book should have no cover. */
export async function hasChosenCover(key: string): Promise<boolean> {
  const choice = ConfigService.getObjectConfig<CoverChoice | null>(key, COVER_CHOICES, null);
  if (!choice?.name) return true;
  const { exists, md5 } = await files.info(files.join(coverFolder, choice.name), { md5: true });
  return exists && md5 === choice.md5;
}

/** Declares this device's covers to be the chosen ones, replacing choices from other devices. */
export async function preferLocalCovers(keys: readonly string[]): Promise<void> {
  for (const key of keys) {
    const isChosen = ConfigService.getObjectConfig(key, COVER_CHOICES, null) && (await hasChosenCover(key));
    const [name] = isChosen ? [] : await filesOfBook(coverFolder, key);
    if (name) await chooseCover(key, async () => name);
  }
}
