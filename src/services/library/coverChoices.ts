// Which cover the user has given a book. The choice travels with the settings, and tells every device's covers from older
// ones.

import { files } from "@/device/storage/files";
import { ConfigService } from "@/kit/settings/configService";
import { COVER_CHOICES, type CoverChoice } from "@/kit/sync/coverTasks";
import { debtsIn, oweDrive } from "../sync/driveDebts";
import { coverFolder, filesOfBook } from "./libraryFolders";

/** The books whose cover is being changed by the user right now. */
const changing = new Set<string>();

/** `change` puts the new file into its place and answers its name; empty when the book is to have no cover. */
export async function chooseCover(key: string, change: () => Promise<string>): Promise<void> {
  // Noted first: a sync that is under way then leaves this cover alone.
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

/** Whether the user has changed a book's cover since its debt was looked up. */
export const isCoverOvertaken = (key: string, debt: string | undefined): boolean =>
  isCoverChanging(key) || debtsIn("cover").get(key) !== debt;

/** Whether this device's cover is the chosen one; also where there is none to have. */
export async function hasChosenCover(key: string): Promise<boolean> {
  const choice = ConfigService.getObjectConfig<CoverChoice | null>(key, COVER_CHOICES, null);
  if (!choice?.name) return true;
  const { exists, md5 } = await files.info(files.join(coverFolder, choice.name), { md5: true });
  return exists && md5 === choice.md5;
}

/** Where this device's covers are declared the right ones: what it has takes the place of other choices for these books. */
export async function chooseCoversHere(keys: readonly string[]): Promise<void> {
  for (const key of keys) {
    const isChosen = ConfigService.getObjectConfig(key, COVER_CHOICES, null) && (await hasChosenCover(key));
    const [name] = isChosen ? [] : await filesOfBook(coverFolder, key);
    if (name) await chooseCover(key, async () => name);
  }
}
