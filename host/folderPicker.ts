// Lists folders for the app's folder picker.

import { access, readdir } from "node:fs/promises";
import system, { type PlatformPath } from "node:path";

/** Windows has no folder that holds all drives. */
const ALL_DRIVES = "";

export async function browse(path: string): Promise<{ path: string; parent: string; folders: string[] }> {
  if (path === ALL_DRIVES) return { path, parent: path, folders: await drives() };
  const entries = await readdir(path, { withFileTypes: true });
  const folders = entries.filter((entry) => entry.isDirectory() && !entry.name.startsWith("."));
  return { path, parent: parentOf(path), folders: folders.map(({ name }) => system.join(path, name)).sort() };
}

export function parentOf(path: string, { dirname, sep }: PlatformPath = system): string {
  const parent = dirname(path);
  return parent === path && sep === "\\" ? ALL_DRIVES : parent;
}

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
