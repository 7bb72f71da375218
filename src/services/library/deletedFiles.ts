// Remembers the files of deleted books, so that they are not imported again from the folders that the app scans. A
// file that the user picks is imported all the same.

import { loadAutoImportFolders } from "@/kit/library/autoImportFolders";
import { ConfigService } from "@/kit/settings/configService";
import { readColumns } from "../records/databaseService";

/** The files' MD5s. The list stays on this device: each device hears of a deletion, and remembers it itself. */
const DELETED_FILES = "deletedFiles";

export const deletedFiles = (): readonly string[] => ConfigService.getAllListConfig(DELETED_FILES);

/** To be called before the books' records are deleted. */
export async function rememberFilesOf(keys: readonly string[]): Promise<void> {
  if (keys.length === 0 || loadAutoImportFolders().length === 0) return;
  const sql = "SELECT md5 FROM books WHERE md5 <> '' AND key IN (SELECT value FROM json_each(?))";
  const books = await readColumns("books", ["md5"], sql, [JSON.stringify(keys)]);
  const list = new Set([...deletedFiles(), ...books.map(({ md5 }) => md5)]);
  ConfigService.setAllListConfig([...list], DELETED_FILES, false);
}
