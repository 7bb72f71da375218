// The folders of book and cover files. A file belongs to a book by its name: the book's key, a dot and the file type.

import { DeviceError } from "@/device/deviceError";
import { documentDirectory, type FolderEntry, files } from "@/device/storage/files";
import type { Book } from "@/kit/records/records";
import { ConfigService } from "@/kit/settings/configService";

export const bookFolder = files.join(documentDirectory, "book");
export const coverFolder = files.join(documentDirectory, "cover");

type BookFile = Pick<Book, "key" | "format">;

export const bookFileName = ({ key, format }: BookFile): string => `${key}.${format.toLowerCase()}`;
export const bookPath = (book: BookFile): string => files.join(bookFolder, bookFileName(book));

/** What a folder holds: nothing while nobody has made it. Rejects when it cannot be read. */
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

/** Whether the library has a drive. */
export const hasDataSource = (): boolean => !!ConfigService.getItem("defaultSyncOption");
