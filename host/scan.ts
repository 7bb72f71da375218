// Looks for books in the user's home folder. Links are not followed, so that no folder is walked twice and none outside.

import { readdir, realpath, stat } from "node:fs/promises";
import { homedir } from "node:os";
import { dirname, join, relative, sep } from "node:path";
import type { ScannedBook } from "../src/device/host/hostProtocol";
import type { Paths } from "./paths";

/** Where the scan and the folder picker begin. */
export const homeFolder = (): string => process.env.VELDO_HOME_FOLDER || homedir();

/** macOS asks the user before a program may look into other programs' folders and into libraries of photos or music. */
export const isGuarded = (path: string, system: NodeJS.Platform = process.platform): boolean =>
  system === "darwin" && (path === "Library" || /\.(photos|music|tv|imovie|photo|ap)library$/i.test(path));

export async function scanForBooks(
  paths: Paths,
  extensions: ReadonlySet<string>,
  leastSize: number,
  gone: AbortSignal,
): Promise<ScannedBook[]> {
  const top = await realpath(homeFolder());
  const library = await realpath(dirname(paths.root("documents")));
  const found: ScannedBook[] = [];

  async function walk(folder: string): Promise<void> {
    gone.throwIfAborted();
    const entries = folder === library ? [] : await readdir(folder, { withFileTypes: true }).catch(() => []);
    const look = async (name: string) => {
      const extension = name.slice(name.lastIndexOf(".") + 1).toLowerCase();
      const path = join(folder, name);
      const facts = extensions.has(extension) && (await stat(path).catch(() => null));
      if (facts && facts.size >= leastSize)
        found.push({ name, path, folder, extension, size: facts.size, mtime: Math.round(facts.mtimeMs) });
    };
    await Promise.all(entries.filter((entry) => entry.isFile()).map(({ name }) => look(name)));
    for (const entry of entries) {
      const below = join(folder, entry.name);
      if (entry.isDirectory() && !isGuarded(relative(top, below))) await walk(below);
    }
  }

  await walk(top);
  const root = paths.allowFound(top, new Set(found.map(({ path }) => path)));
  return found.map((book) => ({
    ...book,
    path: root + relative(top, book.path).split(sep).map(encodeURIComponent).join("/"),
  }));
}
