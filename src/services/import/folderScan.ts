// Finds new books in folders of this device that the user has picked.

import { documentDirectory, type FolderEntry, files } from "@/device/storage/files";
import type { AddBookConfig } from "@/kit/library/addBookConfig";
import { loadAutoImportFolders } from "@/kit/library/autoImportFolders";
import { supportedFormats } from "@/kit/library/supportedFormats";
import { textAt } from "@/kit/util/dig";
import { BookUtil } from "../library/bookUtil";
import { DatabaseService } from "../records/databaseService";
import { getParserRegex } from "./importDetection";

/** What a folder holds besides books, such as their covers, is passed over. */
export function isNamedLikeBook(name: string): boolean {
  return supportedFormats.some((format) => name.toLowerCase().endsWith(format));
}

/** Hears the name of a folder or file that could not be read. */
type OnUnreadable = (name: string) => void;

/** Everything below a folder that ends like a book. What cannot be read is logged and left out. */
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

/** The MD5 of each file of the last scan, by its size, time and address: a start reads only what has changed. */
const memory = files.join(documentDirectory, "scanned-files.json");

/** The books of all watched folders that the library lacks, each content once. Only the MD5 decides. */
export async function scanAllAutoImportFolders(
  onUnreadable: OnUnreadable = () => {},
): Promise<AddBookConfig[]> {
  // Every file would look new.
  if (!(await DatabaseService.getConnection("books"))) throw new Error("The library cannot be read");
  await BookUtil.completeMd5s();
  const known = new Set((await BookUtil.getBookList()).map(({ md5 }) => md5));
  const before: unknown = await files
    .readText(memory)
    .then(JSON.parse)
    .catch(() => ({}));
  const now: Record<string, string> = {};
  const found: AddBookConfig[] = [];
  for (const folder of loadAutoImportFolders()) {
    for (const { name, path, size, modified } of await booksBelow(folder.uri, folder.name, onUnreadable)) {
      const extension = supportedFormats.find((format) => name.toLowerCase().endsWith(`.${format}`));
      if (!extension) continue;
      try {
        const state = `${size} ${modified} ${path}`;
        const md5 = textAt(before, state) || (await files.info(path, { md5: true })).md5;
        if (!md5) continue;
        now[state] = md5;
        if (!known.has(md5))
          found.push({ bookName: name, extension, md5, size, path, parserRegex: getParserRegex(extension) });
        known.add(md5);
      } catch (error) {
        console.error("A file of a watched folder could not be read:", path, error);
        onUnreadable(name);
      }
    }
  }
  await files.write(memory, JSON.stringify(now)).catch(() => {});
  return found;
}
