// The folders with book and cover files. The part of a file's name before the first dot is the key of its book.

import { DeviceError } from "@/device/deviceError";
import { documentDirectory, type FolderEntry, files } from "@/device/storage/files";
import type { Book } from "@/kit/records/records";
import { ConfigService } from "@/kit/settings/configService";

export const bookFolder = files.join(documentDirectory, "book");
export const coverFolder = files.join(documentDirectory, "cover");

type BookFile = Pick<Book, "key" | "format">;

export const bookFileName = ({ key, format }: BookFile): string => `${key}.${format.toLowerCase()}`;
export const bookPath = (book: BookFile): string => files.join(bookFolder, bookFileName(book));

/** A folder's entries; none if the folder does not exist. Rejects if it cannot be read. */
export async function entriesOf(folder: string): Promise<FolderEntry[]> {
  try {
    return await files.list(folder);
  } catch (error) {
    if (error instanceof DeviceError && error.code === "missing") return [];
    throw error;
  }
}

export async function filesOfBook(folder: string, key: string): Promise<string[]> {
  if (!key) throw new Error("A book without a key has no files");
  const entries = await entriesOf(folder);
  return entries.map(({ name }) => name).filter((name) => name.startsWith(`${key}.`));
}

/** Whether a drive is bound to the library. */
export const hasDataSource = (): boolean => !!ConfigService.getItem("defaultSyncOption");
