// Caches what the account server has returned for a book. A file that cannot be read or written only costs another
// request.

import { cacheDirectory, files } from "@/device/storage/files";

type Kind = "trans" | "words" | "ocr";

const folderOf = (kind: Kind) => files.join(cacheDirectory, "temp", kind);

export async function readCache(kind: Kind, key: string): Promise<unknown> {
  try {
    const path = files.join(folderOf(kind), `${key}.json`);
    return (await files.info(path)).exists ? JSON.parse(await files.readText(path)) : undefined;
  } catch (error) {
    console.error(`Failed to load ${kind} cache:`, error);
    return undefined;
  }
}

export async function writeCache(kind: Kind, key: string, content: object): Promise<void> {
  try {
    await files.makeFolder(folderOf(kind));
    await files.write(files.join(folderOf(kind), `${key}.json`), JSON.stringify(content));
  } catch (error) {
    console.error(`Failed to save ${kind} cache:`, error);
  }
}
