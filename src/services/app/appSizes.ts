// Measures the storage used by the app's files, in bytes. Unreadable files count as 0.

import { cacheDirectory, documentDirectory, files } from "@/device/storage/files";
import { APP_CACHE_DIR_WHITELIST, APP_DOCUMENT_DIR_WHITELIST } from "@/kit/config/appFolders";

/** Cache for synthesised speech (text-to-speech audio). */
export const TTS_CACHE_DIR = `${documentDirectory}tts/`;

export const ensureTTSCacheDir = (): Promise<void> => files.makeFolder(TTS_CACHE_DIR);

/** The total size of a folder's files, including subfolders; 0 if the folder does not exist. */
export async function getDirectorySize(path: string): Promise<number> {
  try {
    const found = await files.info(path, { total: true });
    return found.isFolder ? found.size : 0;
  } catch (error) {
    console.error("Error reading the size of a folder:", error);
    return 0;
  }
}

export const getTTSCacheSize = (): Promise<number> => getDirectorySize(TTS_CACHE_DIR);

export const getAppCacheSize = (): Promise<number> => sizeOf(cacheDirectory, APP_CACHE_DIR_WHITELIST);

export async function getAppAllDataSize(): Promise<number> {
  const documents = await sizeOf(documentDirectory, APP_DOCUMENT_DIR_WHITELIST);
  return documents + (await getAppCacheSize());
}

async function sizeOf(folder: string, names: readonly string[]): Promise<number> {
  const sizes = await Promise.all(names.map((name) => getDirectorySize(files.join(folder, name))));
  return sizes.reduce((sum, size) => sum + size, 0);
}
