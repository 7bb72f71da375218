// Builds the engine once for all test files, which find it through an environment variable.

import { mkdir, mkdtemp, readdir, readFile, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { buildEngine } from "../build.mjs";

/**
 * Writes the build to a temporary folder and returns the function that removes it.
 */
export default async function setup(): Promise<() => Promise<void>> {
  const folder = await mkdtemp(join(tmpdir(), "engine-"));
  for (const [name, content] of await build()) {
    await mkdir(dirname(join(folder, name)), { recursive: true });
    await writeFile(join(folder, name), content);
  }
  // Set after the last file is written, so engineFiles() cannot find a folder that is half full.
  process.env.ENGINE_BUILD = folder;
  return () => rm(folder, { recursive: true });
}

/** All files that a page may request, by path. */
export async function engineFiles(): Promise<Map<string, Uint8Array | string>> {
  const folder = process.env.ENGINE_BUILD;
  // Without a prepared folder the engine is built in this process, so a test file works by itself
  // too, only more slowly.
  if (!folder) return build();
  const names = (await readdir(folder, { recursive: true, withFileTypes: true })).filter((entry) =>
    entry.isFile(),
  );
  const paths = names.map((entry) => join(entry.parentPath, entry.name));
  return new Map(
    await Promise.all(
      paths.map(
        async (path) => [path.slice(folder.length).replaceAll("\\", "/"), await readFile(path)] as const,
      ),
    ),
  );
}

async function build(): Promise<Map<string, Uint8Array | string>> {
  const { script, pages } = await buildEngine({ minify: false });
  const files = new Map<string, Uint8Array | string>(
    Object.entries(pages).map(([name, bytes]) => [`/${name}`, bytes]),
  );
  return files.set("/dav/lib/pavrik/pavrik-test.min.js", script);
}
