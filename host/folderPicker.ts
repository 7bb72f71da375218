// Lists folders for the app's folder picker.

import { access, readdir } from "node:fs/promises";
import system, { type PlatformPath } from "node:path";

/** Windows has no folder that holds all drives. */
const ALL_DRIVES = "";

/**
 * `folders` holds whole paths to browse next, `files` bare names.
 */
interface Folder {
  path: string;
  parent: string;
  /** Paths. */
  folders: string[];
  /** Names. */
  files: string[];
}

/**
 * Hidden entries are left out. A symbolic link is neither a directory nor a file to `readdir`, so
 * links appear in neither list.
 */
export async function browse(path: string): Promise<Folder> {
  if (path === ALL_DRIVES) return { path, parent: path, folders: await drives(), files: [] };
  const entries = await readdir(path, { withFileTypes: true });
  const visible = entries.filter(({ name }) => !name.startsWith("."));
  const names = (wanted: typeof entries) => wanted.map(({ name }) => name).sort();
  return {
    path,
    parent: parentOf(path),
    folders: names(visible.filter((entry) => entry.isDirectory())).map((name) => system.join(path, name)),
    files: names(visible.filter((entry) => entry.isFile())),
  };
}

/**
 * At a root, `dirname` returns its argument: `C:\` leads to the list of drives, while `/` stays
 * its own parent.
 */
export function parentOf(path: string, { dirname, sep }: PlatformPath = system): string {
  const parent = dirname(path);
  return parent === path && sep === "\\" ? ALL_DRIVES : parent;
}

/**
 * Probes all letters at once. A failed look counts as no drive, so one rejection cannot fail the
 * list, which stays alphabetical.
 */
export async function drives(look: (path: string) => Promise<unknown> = access): Promise<string[]> {
  const paths = [..."ABCDEFGHIJKLMNOPQRSTUVWXYZ"].map((letter) => `${letter}:\\`);
  const isThere = await Promise.all(
    paths.map((path) =>
      look(path).then(
        () => true,
        () => false,
      ),
    ),
  );
  return paths.filter((_, at) => isThere[at]);
}
