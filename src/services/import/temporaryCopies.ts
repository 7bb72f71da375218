// Files that are on this device only to be imported.

import { cacheDirectory, files } from "@/device/storage/files";
import { createKey } from "@/kit/records/recordKey";

export const temporaryFolder = files.join(cacheDirectory, "temp");

export const temporaryCopy = (extension: string): string =>
  files.join(temporaryFolder, `${createKey()}.${extension}`);

/** Of these files, those that are such copies. What stays goes when the cache is trimmed. */
export async function removeCopies(paths: readonly string[]): Promise<void> {
  const copies = paths.filter((path) => path.startsWith(`${temporaryFolder}/`));
  if (copies.length > 0) await files.removeAll(copies).catch(() => {});
}
