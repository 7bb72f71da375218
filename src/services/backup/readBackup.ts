// Unpacks an archive, and parses and opens all that a restore would use of it. Nothing of the library changes here.

import { DeviceError } from "@/device/deviceError";
import { archives } from "@/device/storage/archives";
import { files } from "@/device/storage/files";
import { databaseList, type TableName } from "@/kit/records/databaseList";
import { checkImage } from "../records/tables";
import { syncItemsOfRestore } from "../sync/resetJournal";
import { backedUpFolders } from "./backupTask";
import type { Replacement } from "./replaceLibrary";
import { objectOf, settingsOfBackup } from "./settingsOfBackup";

const CONFIG = "config/config.json";
const JOURNAL = "config/sync.json";
/** Limits what is read into memory. In a very large library, a table has a few dozen megabytes. */
const LARGEST_READ = 256 << 20;
/**
 * The table "words", for example, is expected at `config/words.db`.
 */
const images = databaseList.map((table) => ({ table, path: `config/${table}.db` }));

/** Rejects with the same message for every kind of damage. */
export async function readBackup(archive: string, folder: string, report: (percent: number) => void) {
  try {
    // The `await` is needed: without it, a rejection would pass by the `catch` below.
    return await unpackAndCheck(archive, folder, report);
  } catch (error) {
    // A full disk or an unreachable file says nothing about the backup, so these errors keep their
    // own message.
    const isDeviceTrouble = error instanceof DeviceError && ["full", "unreachable"].includes(error.code);
    throw isDeviceTrouble ? error : new Error("Invalid backup file", { cause: error });
  }
}

async function unpackAndCheck(archive: string, folder: string, report: (percent: number) => void) {
  const entries = await archives.list(archive);
  const names = entries.map(({ name }) => name);
  const root = rootOf(names);
  // Checked from the listing, before anything is unpacked. Only `config/` counts, since books and
  // other library files are moved without being read here; a file of exactly 256 MiB still passes.
  const isTooLarge = entries.some(
    ({ name, size }) => name.startsWith(`${root}config/`) && size > LARGEST_READ,
  );
  if (isTooLarge) throw new Error("The archive's settings or tables are too large");
  // From here on paths are relative to the root: with the root "my/", "my/book/1.epub" becomes
  // "book/1.epub", and entries outside "my/" drop out.
  const paths = new Set(names.filter((name) => name.startsWith(root)).map((name) => name.slice(root.length)));
  const tables = images.filter(({ path }) => paths.has(path));
  // The config document and the journal are not among these: they are unpacked and read, but reach
  // the library only as settings items.
  const moved = [...tables.map(({ path }) => path), ...[...paths].filter(isLibraryFile)];
  const documents = [CONFIG, JOURNAL].filter((path) => paths.has(path));

  const unpacked = (path: string) => files.join(folder, ...path.split("/"));
  const wanted = [...documents, ...moved].map((path) => ({ name: root + path, to: unpacked(path) }));
  await archives.unpack(archive, wanted, ({ done, total }) => report((100 * done) / total));

  const keys = new Map<TableName, ReadonlySet<string>>();
  // One table after the other, so that the images need not all be in memory together. A single one
  // that fails rejects the whole backup.
  for (const { table, path } of tables)
    keys.set(table, await checkImage(table, await files.readBytes(unpacked(path))));
  const { items, secrets } = settingsOfBackup(await files.readText(unpacked(CONFIG)));
  const journal = paths.has(JOURNAL) ? objectOf(await files.readText(unpacked(JOURNAL))) : undefined;
  // Set after the backup's own items, so that these texts win where a name occurs in both.
  for (const [name, text] of await syncItemsOfRestore({ tables: keys, items, journal }))
    items.set(name, text);
  const replacement: Replacement = { folder, paths: moved, items };
  return { replacement, secrets };
}

/** The user may have repacked the backup, with all files inside a folder. */
function rootOf(names: readonly string[]): string {
  if (names.includes(CONFIG)) return "";
  // Looks behind the first slash only: "my/config/config.json" gives the root "my/", while a
  // config document two folders down is not found.
  const inner = names.find((name) => name.slice(name.indexOf("/") + 1) === CONFIG);
  if (!inner) throw new Error(`The archive has no ${CONFIG}`);
  return inner.slice(0, -CONFIG.length);
}

function isLibraryFile(path: string): boolean {
  const [folder, ...below] = path.split("/");
  // Exactly one level below a known folder: "book/1.epub" is taken, "book/a/1.epub" is not.
  // `replaceLibrary` counts on this, as it lists just the folder itself to see which files are
  // present.
  return below.length === 1 && backedUpFolders.some((known) => known === folder);
}
