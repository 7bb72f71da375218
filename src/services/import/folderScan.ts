// Scans folders on this device for new books.

import { documentDirectory, type FolderEntry, files } from "@/device/storage/files";
import type { AddBookConfig } from "@/kit/library/addBookConfig";
import { loadAutoImportFolders } from "@/kit/library/autoImportFolders";
import { supportedFormats } from "@/kit/library/supportedFormats";
import { textAt } from "@/kit/util/dig";
import { BookUtil } from "../library/bookUtil";
import { deletedFiles } from "../library/deletedFiles";
import { DatabaseService } from "../records/databaseService";
import { getFileExtension, getParserRegex } from "./importDetection";

/** Filters out files that are no books, such as cover images. */
export function isNamedLikeBook(name: string): boolean {
  return supportedFormats.some((format) => name.toLowerCase().endsWith(format));
}

/** Called with the name of each folder or file that could not be read. */
type OnUnreadable = (name: string) => void;

/** The paths of all book files in a folder and its subfolders. Unreadable folders are logged and skipped. */
export async function depthSearchDirSAF(uri: string): Promise<string[]> {
  return (await booksBelow(uri, "", () => {})).map(({ path }) => path);
}

async function booksBelow(
  uri: string,
  name: string,
  onUnreadable: OnUnreadable,
): Promise<(FolderEntry & { path: string })[]> {
  const entries = await files.list(uri).catch((error) => {
    console.error(error, "depthSearchDirSAF error");
    onUnreadable(name);
    return [];
  });
  const found = [];
  for (const entry of entries) {
    try {
      const path = files.join(uri, entry.name);
      if (entry.isFolder) found.push(await booksBelow(path, entry.name, onUnreadable));
      else if (isNamedLikeBook(entry.name)) found.push([{ ...entry, path }]);
    } catch (error) {
      console.error(error, "depthSearchDirSAF child error");
    }
  }
  return found.flat();
}

/**
 * Cache with the MD5 of each file from the last scan. The key consists of size, modification time and path, so that
 * only new and changed files are read.
 */
const scanCache = files.join(documentDirectory, "scanned-files.json");

/**
 * Finds books in the auto-import folders that are neither in the library nor deleted from it. Books are compared by MD5
 * only, and duplicates are returned once.
 */
export async function scanAllAutoImportFolders(
  onUnreadable: OnUnreadable = () => {},
): Promise<AddBookConfig[]> {
  // Otherwise every file would be taken for a new book.
  if (!(await DatabaseService.getConnection("books"))) throw new Error("The library cannot be read");
  await BookUtil.completeMd5s();
  const known = new Set([...deletedFiles(), ...(await BookUtil.getBookList()).map(({ md5 }) => md5)]);
  const before: unknown = await files
    .readText(scanCache)
    .then(JSON.parse)
    .catch(() => ({}));
  const now: Record<string, string> = {};
  const found: AddBookConfig[] = [];
  for (const folder of loadAutoImportFolders()) {
    for (const { name, path, size, modified } of await booksBelow(folder.uri, folder.name, onUnreadable)) {
      if (!supportedFormats.some((format) => name.toLowerCase().endsWith(`.${format}`))) continue;
      try {
        const state = `${size} ${modified} ${path}`;
        const md5 = textAt(before, state) || (await files.info(path, { md5: true })).md5;
        if (!md5) continue;
        now[state] = md5;
        if (!known.has(md5)) {
          const extension = await getFileExtension(name, path, "");
          found.push({ bookName: name, extension, md5, size, path, parserRegex: getParserRegex(extension) });
        }
        known.add(md5);
      } catch (error) {
        console.error("A file of a watched folder could not be read:", path, error);
        onUnreadable(name);
      }
    }
  }
  await files.write(scanCache, JSON.stringify(now)).catch(() => {});
  return found;
}
