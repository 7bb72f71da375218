// Temporary copies of files that are being imported.

import { cacheDirectory, files } from "@/device/storage/files";
import { createKey } from "@/kit/records/recordKey";
import { uploadFolder } from "../localServer/websiteServer";

export const temporaryFolder = files.join(cacheDirectory, "temp");

export const temporaryCopy = (extension: string): string =>
  files.join(temporaryFolder, `${createKey()}.${extension}`);

/**
 * Deletes those of the files that are temporary copies. If this fails, they are deleted at the next start or when the
 * cache is trimmed.
 */
export async function removeTemporaryCopies(paths: readonly string[]): Promise<void> {
  const folders = [temporaryFolder, uploadFolder];
  const copies = paths.filter((path) => folders.some((folder) => path.startsWith(`${folder}/`)));
  if (copies.length > 0) await files.removeAll(copies).catch(() => {});
}
