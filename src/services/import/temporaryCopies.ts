// Files that are on this device only to be imported.

import { cacheDirectory, files } from "@/device/storage/files";
import { createKey } from "@/kit/records/recordKey";
import { uploadFolder } from "../localServer/websiteServer";

export const temporaryFolder = files.join(cacheDirectory, "temp");

export const temporaryCopy = (extension: string): string =>
  files.join(temporaryFolder, `${createKey()}.${extension}`);

/** Of these files, those that are such copies. What stays goes when the cache is trimmed, or with the next start. */
export async function removeCopies(paths: readonly string[]): Promise<void> {
  const folders = [temporaryFolder, uploadFolder];
  const copies = paths.filter((path) => folders.some((folder) => path.startsWith(`${folder}/`)));
  if (copies.length > 0) await files.removeAll(copies).catch(() => {});
}
