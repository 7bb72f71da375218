// Puts a book's file where the reader engine can load it. The copy stays for the run: opening the book again is quick.

import { lendFile } from "@/device/network/localServer";
import { files } from "@/device/storage/files";
import type { Book } from "@/kit/records/records";
import { bookPath } from "@/services/library/libraryFolders";
import { servedFolder } from "@/services/localServer/websiteServer";

const LARGEST_COPY = 20_000_000;

/** Answers the address for the engine. Rejects when the library has no such file. */
export async function stageBook(book: Book, serverUrl: string): Promise<string> {
  // The engine reads only parts of a large one, and is quicker at its first page than a copy is made.
  if (book.size > LARGEST_COPY) return (await lendFile(bookPath(book))).url;
  const extension = book.format.toLowerCase();
  // Without an MD5 the key names the copy: two such books are not the same.
  const name = `${book.md5 || book.key}.${extension}`;
  const copy = files.join(servedFolder, name);
  if (!(await files.info(copy)).exists) {
    await files.copy(bookPath(book), copy);
  }
  return `${serverUrl}/dav/${encodeURIComponent(name)}`;
}
