// Finds new books in folders of this device that the user has picked.

import { files } from "@/device/files";
import type { AddBookConfig } from "@/kit/library/addBookConfig";
import { loadAutoImportFolders } from "@/kit/library/autoImportFolders";
import { isFileNeedImport } from "@/kit/library/isFileNeedImport";
import { supportedFormats } from "@/kit/library/supportedFormats";
import { BookUtil } from "../library/bookUtil";
import { DatabaseService } from "../records/databaseService";
import { getFileExtension, getParserRegex } from "./importDetection";

/** What a folder holds besides books, such as their covers, is passed over. */
export function isNamedLikeBook(name: string): boolean {
  return supportedFormats.some((format) => name.toLowerCase().endsWith(format));
}

/** Everything below a folder that ends like a book. What cannot be read is logged and left out. */
export async function depthSearchDirSAF(uri: string): Promise<string[]> {
  const found: string[] = [];
  const entries = await files.list(uri).catch((error) => {
    console.error(error, "depthSearchDirSAF error");
    return [];
  });
  for (const { name, isFolder } of entries) {
    try {
      const child = files.join(uri, name);
      if (isFolder) found.push(...(await depthSearchDirSAF(child)));
      else if (isNamedLikeBook(child)) found.push(child);
    } catch (error) {
      console.error(error, "depthSearchDirSAF child error");
    }
  }
  return found;
}

/** The files of a folder that are not in the library: neither their content nor their size is known. */
export async function scanFolderForNewBooksMobile(uri: string): Promise<AddBookConfig[]> {
  const paths = new Set(await depthSearchDirSAF(uri));
  // With a library that cannot be read, every file would look new.
  if (paths.size === 0 || !(await DatabaseService.getConnection("books"))) return [];
  await BookUtil.completeMd5s();
  const books = await BookUtil.getBookList();
  const md5s = new Set(books.map(({ md5 }) => md5));
  const sizes = new Set(books.map(({ size }) => size));
  const found: AddBookConfig[] = [];
  for (const path of paths) {
    try {
      const file = await files.info(path);
      // Most files are known by their size: only the others have to be read for their MD5.
      if (!file.exists || !isFileNeedImport("", file.size, md5s, sizes)) continue;
      const bookName = decodeURIComponent(path.slice(path.lastIndexOf("/") + 1));
      const extension = await getFileExtension(bookName, path, "");
      if (!supportedFormats.some((format) => format === extension)) continue;
      const { md5 = "", size } = await files.info(path, { md5: true });
      if (!isFileNeedImport(md5, size, md5s, sizes)) continue;
      found.push({ bookName, extension, md5, size, path, parserRegex: getParserRegex(extension) });
    } catch (error) {
      console.error("scanFolderForNewBooksMobile file error:", path, error);
    }
  }
  return found;
}

/** The new books of all watched folders, each content once. */
export async function scanAllAutoImportFolders(): Promise<AddBookConfig[]> {
  const found = new Map<string, AddBookConfig>();
  for (const { name, uri } of loadAutoImportFolders()) {
    try {
      for (const book of await scanFolderForNewBooksMobile(uri)) {
        if (book.md5 && !found.has(book.md5)) found.set(book.md5, book);
      }
    } catch (error) {
      console.error(`Error scanning auto-import folder ${name}:`, error);
    }
  }
  return [...found.values()];
}
