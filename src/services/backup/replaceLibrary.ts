// Puts files and settings in the place of the library's own, all or nothing. The old files are moved aside and the old
// settings noted; while a mark stands in the settings, a failure or the next start brings them back.

import * as v from "valibot";
import { documentDirectory, files } from "@/device/storage/files";
import { keyValue } from "@/device/storage/keyValue";
import { databaseList } from "@/kit/records/databaseList";
import { ConfigService } from "@/kit/settings/configService";
import { entriesOf } from "../library/libraryFolders";
import { afterWrites, DatabaseService } from "../records/databaseService";
import { withTablesClosed } from "../records/tables";

export interface Replacement {
  /** The folder with the new files, which are moved out of it. */
  folder: string;
  /** Paths such as "book/1.epub", relative to `folder` and to the library. */
  paths: readonly string[];
  /** The texts of settings items, by name. */
  items: ReadonlyMap<string, string>;
}

/** The settings item that marks a replacement in progress. */
export const UNFINISHED = "unfinishedRestore";

/** Not in the cache folder, which may be emptied when the app starts. */
const asideFolder = files.join(documentDirectory, "replaced");
const notePath = files.join(asideFolder, "before.json");

const Note = v.object({
  /** Null if the item did not exist. */
  items: v.array(v.tuple([v.string(), v.nullable(v.string())])),
  replaced: v.array(v.string()),
  added: v.array(v.string()),
});
type Note = v.InferOutput<typeof Note>;

export async function replaceLibrary({ folder, paths, items }: Replacement): Promise<void> {
  await undoUnfinishedRestore();
  await files.remove(asideFolder);
  await afterWrites(writeImages);
  const present = await presentIn(documentDirectory, paths);
  const note: Note = {
    items: [...items.keys()].map((name) => [name, ConfigService.getItem(name) || null]),
    replaced: [...present, ...(await outdatedCovers(paths))],
    added: paths.filter((path) => !present.has(path)),
  };
  await withTablesClosed(databaseList, async () => {
    await files.write(notePath, JSON.stringify(note));
    try {
      ConfigService.setItem(UNFINISHED, "yes");
      await keyValue.saved();
      await move(note.replaced, documentDirectory, asideFolder);
      await move(paths, folder, documentDirectory);
      await setItems(items);
    } catch (error) {
      await putBack(note);
      throw error;
    }
    await finish();
  });
}

/** For the start of the app, before anything reads the library. Answers whether there was one. */
export async function undoUnfinishedRestore(): Promise<boolean> {
  if (!ConfigService.getItem(UNFINISHED)) return false;
  const note = v.parse(Note, JSON.parse(await files.readText(notePath)));
  await withTablesClosed(databaseList, () => putBack(note));
  return true;
}

/** Can be interrupted and repeated. */
async function putBack({ items, replaced, added }: Note): Promise<void> {
  await files.removeAll(added.map((path) => below(documentDirectory, path)));
  const aside = await presentIn(asideFolder, replaced);
  await move([...aside], asideFolder, documentDirectory);
  await setItems(items);
  await finish();
}

async function finish(): Promise<void> {
  ConfigService.removeItem(UNFINISHED);
  // What lies aside is needed until the mark is gone from the disk. Left behind, it goes with the next restore.
  await keyValue
    .saved()
    .then(() => files.remove(asideFolder))
    .catch((error) => console.error("The replaced files stay", error));
}

/** The old images are to hold everything. One that cannot be opened may be the very reason for the restore. */
async function writeImages(): Promise<void> {
  for (const table of databaseList) {
    if (await DatabaseService.getConnection(table)) await DatabaseService.dumpDatabase(table, true);
  }
}

function setItems(items: Iterable<readonly [string, string | null]>): Promise<void> {
  for (const [name, text] of items) {
    if (text === null) ConfigService.removeItem(name);
    else ConfigService.setItem(name, text);
  }
  return keyValue.saved();
}

const below = (folder: string, path: string) => files.join(folder, ...path.split("/"));

const move = (paths: readonly string[], from: string, to: string) =>
  files.moveAll(paths.map((path) => ({ from: below(from, path), to: below(to, path) })));

/** A book has one cover: that of another type, which it got since, gives way to the one that comes. */
async function outdatedCovers(paths: readonly string[]): Promise<string[]> {
  const coming = new Set(paths);
  const bookOf = (path: string) => path.slice(0, path.indexOf("."));
  const books = new Set(paths.filter((path) => path.startsWith("cover/")).map(bookOf));
  const there = (await entriesOf(below(documentDirectory, "cover"))).map(({ name }) => `cover/${name}`);
  return there.filter((path) => !coming.has(path) && books.has(bookOf(path)));
}

/** The paths whose files exist. */
async function presentIn(root: string, paths: readonly string[]): Promise<Set<string>> {
  const listed = new Set<string>();
  for (const folder of new Set(paths.map((path) => path.slice(0, path.indexOf("/"))))) {
    for (const { name } of await entriesOf(below(root, folder))) listed.add(`${folder}/${name}`);
  }
  return new Set(paths.filter((path) => listed.has(path)));
}
