// Fake of react-native-zip-archive's native module.

import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { dirname, join, relative } from "node:path";
import { unzipSync } from "fflate";

export async function listContents(source: string) {
  const files = Object.entries(unzipSync(readFileSync(source)));
  // `size` is the unpacked length, because the whole archive is inflated to list it.
  return files.map(([path, { length: size }]) => ({ path, size, isDirectory: path.endsWith("/") }));
}

export async function unzip(source: string, target: string, { entries }: { entries?: string[] } = {}) {
  for (const [name, bytes] of Object.entries(unzipSync(readFileSync(source)))) {
    // Folder entries are skipped; folders appear only as parents of written files, so empty ones
    // are not created.
    if (name.endsWith("/") || (entries && !entries.includes(name))) continue;
    const path = join(target, name);
    // `join` resolves "..", so "../x" lands beside the target and throws. Files written before
    // that entry remain.
    if (relative(target, path).startsWith("..")) throw new Error("The archive leads out of its folder");
    mkdirSync(dirname(path), { recursive: true });
    writeFileSync(path, bytes);
  }
  return target;
}

export const subscribe = () => ({ remove() {} });
