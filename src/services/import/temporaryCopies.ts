// Temporary copies of files that are being imported.

import { cacheDirectory, files } from "@/device/storage/files";
import { createKey } from "@/kit/records/recordKey";
import { uploadFolder } from "../localServer/websiteServer";

export const temporaryFolder = files.join(cacheDirectory, "temp");

export const temporaryCopy = (extension: string): string =>
  files.join(temporaryFolder, `${createKey()}.${extension}`);

/** A folder for one copy that keeps its name. */
export const folderOfCopy = (): string => files.join(temporaryFolder, createKey());

/**
 * Deletes those of the files that are temporary copies, with the folders made for them. If this fails, they are deleted
 * at the next start or when the cache is trimmed.
 */
export async function removeTemporaryCopies(paths: readonly string[]): Promise<void> {
  const copies = paths.flatMap((path) => {
    if (path.startsWith(`${uploadFolder}/`)) return path;
    const [name] = path.startsWith(`${temporaryFolder}/`)
      ? path.slice(temporaryFolder.length + 1).split("/")
      : [];
    return name ? `${temporaryFolder}/${name}` : [];
  });
  if (copies.length > 0) await files.removeAll(copies).catch(() => {});
}
