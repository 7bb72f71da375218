// Moves all that belongs to a book to another key: its details, notes, bookmarks, words, the place, stars, shelves, the
// collection, files, and the book's own settings. Each step can be repeated, so whoever was cut off starts again from the
// beginning.
//
// A move is no edit. What moves keeps the time of its last edit, so that a newer one by another device still wins.

import { files } from "@/device/storage/files";
import { collectionUtil } from "@/kit/library/collectionUtil";
import { keyApart } from "@/kit/records/recordKey";
import { ConfigService } from "@/kit/settings/configService";
import { bookKeyOf } from "@/kit/sync/fileTasks";
import type { Joins } from "@/kit/sync/joinedBooks";
import { adjustRecords, readColumns, recordAddress } from "../records/databaseService";
import { bookFileNames } from "./bookFileNames";
import { bookFolder, entriesOf } from "./libraryFolders";
import { moveCovers } from "./moveCovers";
import { moveDetails } from "./moveDetails";
import { isNewer, takeOver, timeOf } from "./movedSetting";

const bookTables = ["notes", "bookmarks", "words"] as const;

/** Settings with an entry for each book. Reading times stay: they are only shown as sums over all books. */
const syncedSettings = ["recordLocation", "koreaderBooks"];
const localSettings = [
  "returnLocation",
  "ttsLocation",
  "pdfCrop",
  "bookRules",
  "seperateStyleConfig",
  "aiAskHistory",
  "aiChatHistory",
];
export const bookSettings: readonly string[] = [...syncedSettings, ...localSettings];

const bookLists = [
  "favoriteBooks",
  "recentAdd",
  "recentBooks",
  "topBooks",
  "convertPDFBooks",
  "fullTranslationBooks",
  "multiRoleVoiceBooks",
  "seperateStyleBooks",
  "wordDefinitionBooks",
];

/** The books have to be there under their new keys already. Rejects if something cannot be moved. */
export async function moveBooks(moves: Joins): Promise<void> {
  const books = await readColumns(
    "books",
    ["key", "md5"],
    "SELECT key, md5 FROM books WHERE key IN (SELECT value FROM json_each(?))",
    [JSON.stringify([...moves.values()])],
  );
  const md5s = new Map(books.map(({ key, md5 }) => [key, md5]));
  /** Undefined for what belongs to another book, which has or had the same key. */
  const targetOf = (bookKey: string, apart: string | undefined) => {
    const into = moves.get(bookKey) ?? "";
    return apart === undefined || apart === keyApart(bookKey, md5s.get(into) ?? "") ? into : undefined;
  };
  await moveDetails(moves);
  for (const table of bookTables) await moveRecords(table, moves, targetOf);
  for (const [from, into] of moves) moveSettings(from, into);
  moveInTextRules(moves);
  moveInLists(moves);
  moveInCollections(moves);
  await moveCovers(moves);
  await moveFiles(moves);
}

async function moveRecords(
  table: (typeof bookTables)[number],
  moves: Joins,
  targetOf: (bookKey: string, apart: string | undefined) => string | undefined,
) {
  const sql = `SELECT key, bookKey FROM ${table} WHERE bookKey IN (SELECT value FROM json_each(?))`;
  const rows = await readColumns(table, ["key", "bookKey"], sql, [JSON.stringify([...moves.keys()])]);
  const keysOf = new Map<string, string[]>();
  for (const { key, bookKey } of rows) {
    const into = targetOf(bookKey, ConfigService.getSyncRecord(recordAddress(table, key)).apart);
    if (into) keysOf.set(into, [...(keysOf.get(into) ?? []), key]);
  }
  for (const [into, keys] of keysOf) {
    const update = `UPDATE ${table} SET bookKey = ? WHERE key IN (SELECT value FROM json_each(?))`;
    if (!(await adjustRecords(table, update, [into, JSON.stringify(keys)], keys)))
      throw new Error(`The ${table} of a book cannot be moved`);
  }
}

function moveSettings(from: string, into: string): void {
  for (const name of bookSettings) {
    const value = ConfigService.getObjectConfig<unknown>(from, name, null);
    if (value && isWanted(name, from, into)) takeOver(name, from, into, withBookKey(value, into));
  }
  // No other device can change these. One that stayed would come back whenever the book's own has been removed.
  for (const name of localSettings)
    if (ConfigService.getObjectConfig(from, name, null)) ConfigService.deleteObjectConfig(from, name, false);
}

function isWanted(name: string, from: string, into: string): boolean {
  // The way back from a jump belongs to the place where the jump has led, and has no time of its own.
  if (name === "returnLocation") return timeOf("recordLocation", from) === timeOf("recordLocation", into);
  // The time of a local setting can come from another device, without its value.
  const isOnlyOne = localSettings.includes(name) && !ConfigService.getObjectConfig(into, name, null);
  return isOnlyOne || isNewer(name, from, into);
}

const withBookKey = (value: unknown, bookKey: string): unknown =>
  typeof value === "object" && value !== null && "bookKey" in value ? { ...value, bookKey } : value;

function moveInTextRules(moves: Joins): void {
  const rules = ConfigService.getAllObjectConfig<{ bookKey?: string }>("textRules");
  for (const [id, rule] of Object.entries(rules)) {
    const bookKey = moves.get(rule.bookKey ?? "");
    if (bookKey) ConfigService.setObjectConfig(id, { ...rule, bookKey }, "textRules");
  }
}

/** Undefined when the list has none of the books. */
function moved(list: readonly string[], moves: Joins): string[] | undefined {
  if (!list.some((key) => moves.has(key))) return undefined;
  return [...new Set(list.map((key) => moves.get(key) ?? key))];
}

export function moveInLists(moves: Joins): void {
  for (const name of bookLists) {
    const list = moved(ConfigService.getAllListConfig(name), moves);
    if (list) ConfigService.setAllListConfig(list, name);
  }
  for (const [shelf, books] of Object.entries(ConfigService.getAllMapConfig("shelfList"))) {
    const list = moved(books, moves);
    if (list) ConfigService.setOneMapConfig(shelf, list, "shelfList");
  }
}

/** A book is in one collection at most: one that it is in already counts. */
function moveInCollections(moves: Joins): void {
  for (const collection of collectionUtil.getCollectionList()) {
    const isElsewhere = (key: string) => {
      const other = collectionUtil.getCollectionByBook(key);
      return other !== null && other !== collection;
    };
    const list = moved(collection.books, moves);
    if (!list) continue;
    const before = new Set(collection.books);
    collection.books = list.filter((key) => before.has(key) || !isElsewhere(key));
    collectionUtil.saveCollection(collection);
  }
}

async function moveFiles(moves: Joins): Promise<void> {
  const sizes = new Map((await entriesOf(bookFolder)).map(({ name, size }) => [name, size]));
  const [renamed, spare]: [{ from: string; to: string }[], string[]] = [[], []];
  for (const [name, size] of [...sizes]) {
    const from = bookKeyOf(name) ?? "";
    const into = moves.get(from);
    if (!into) continue;
    const target = name.replace(from, into);
    const path = files.join(bookFolder, name);
    if (!sizes.has(target)) {
      renamed.push({ from: path, to: files.join(bookFolder, target) });
      sizes.set(target, size);
    } else if (sizes.get(target) === size) spare.push(path);
    // Otherwise the user has edited one of the two files, and both stay.
  }
  if (renamed.length > 0) await files.moveAll(renamed);
  if (spare.length > 0) await files.removeAll(spare);
  if (renamed.length + spare.length > 0) bookFileNames.clear();
}
