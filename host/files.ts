// File operations for the app's file layer. Files are written under a temporary name in the same folder and renamed at
// the end, so a file is never visible half written.

import { createHash, randomBytes } from "node:crypto";
import { createReadStream, createWriteStream, mkdirSync, renameSync, type WriteStream } from "node:fs";
import {
  chmod,
  copyFile,
  type FileHandle,
  lstat,
  mkdir,
  open,
  readdir,
  rename,
  rm,
  stat,
} from "node:fs/promises";
import { dirname, join } from "node:path";
import type { Readable } from "node:stream";
import { pipeline } from "node:stream/promises";
import { setTimeout as pause } from "node:timers/promises";
import type { FileInfo, FolderEntry } from "../src/device/host/hostProtocol";
import { LARGEST_FILE } from "../src/device/largest";
import { HostFailure, type Paths } from "./paths";
import { whenFree, whenFreeSync } from "./whenFree";

const TEMPORARY = /^\.[0-9a-f]{24}\.part$/;
/** Milliseconds between flushes while a file is being written. */
const FLUSH_EVERY = 50;
/** Prefix of this process's temporary files. */
const ownMark = `.${randomBytes(6).toString("hex")}`;

export interface InfoOptions {
  md5?: boolean;
  /** Add up everything below a folder. */
  total?: boolean;
}

export class HostFiles {
  constructor(private readonly paths: Paths) {}

  async info(address: string, options: InfoOptions = {}): Promise<FileInfo> {
    const path = this.paths.forRead(address);
    const found = await stat(path).catch(nullIfMissing);
    if (!found) return { exists: false, isFolder: false, size: 0, modified: 0 };
    const isFolder = found.isDirectory();
    const size = isFolder ? (options.total ? await folderSize(path) : 0) : found.size;
    const info: FileInfo = { exists: true, isFolder, size, modified: Math.round(found.mtimeMs) };
    if (options.md5 && !isFolder) info.md5 = await digestOf(path, "md5");
    return info;
  }

  digest(address: string, algorithm: string, offset: number, length: number): Promise<string> {
    return digestOf(this.paths.forRead(address), algorithm, offset, length);
  }

  async list(address: string): Promise<FolderEntry[]> {
    const path = this.paths.forRead(address);
    const entries = await readdir(path, { withFileTypes: true });
    const listed = await Promise.all(
      entries
        .filter((entry) => !TEMPORARY.test(entry.name))
        .map(async (entry) => {
          // Files deleted between the two calls are left out.
          const found = await stat(join(path, entry.name)).catch(nullIfMissing);
          if (!found) return null;
          const isFolder = found.isDirectory();
          // A link to a parent folder would make recursive listings endless.
          if (isFolder && entry.isSymbolicLink()) return null;
          return {
            name: entry.name,
            isFolder,
            size: isFolder ? 0 : found.size,
            modified: Math.round(found.mtimeMs),
          };
        }),
    );
    return listed.filter((entry) => entry !== null).sort((a, b) => (a.name < b.name ? -1 : 1));
  }

  async names(address: string): Promise<string[]> {
    return (await readdir(this.paths.forRead(address))).filter((name) => !TEMPORARY.test(name));
  }

  async readBytes(address: string, offset: number, length: number): Promise<Buffer> {
    const file = await open(this.paths.forRead(address), "r");
    try {
      const size = Math.max(0, Math.min(length, (await file.stat()).size - offset));
      // Older versions of Node end when they are to read 2 GB at once.
      if (size > LARGEST_FILE) throw new HostFailure("tooLarge", "The file is too large");
      const buffer = Buffer.alloc(size);
      const { bytesRead } = await file.read(buffer, 0, buffer.length, offset);
      return buffer.subarray(0, bytesRead);
    } finally {
      await file.close();
    }
  }

  async write(address: string, body: Readable): Promise<void> {
    await pourAside(this.paths.forChange(address), (file) => pipeline(body, file));
  }

  async append(address: string, body: Readable): Promise<void> {
    const path = this.paths.forChange(address);
    await mkdir(dirname(path), { recursive: true });
    await pipeline(body, createWriteStream(path, { flags: "a" }));
  }

  async makeFolder(address: string): Promise<void> {
    await mkdir(this.paths.forWrite(address), { recursive: true });
  }

  /** Removes a file, or a folder with its contents. Does nothing if it does not exist. */
  async remove(address: string): Promise<void> {
    const path = this.paths.forChange(address);
    await whenFree(() => rm(path, { recursive: true, force: true }));
  }

  async copy(from: string, to: string): Promise<void> {
    const source = this.paths.forRead(from);
    await writeAside(this.paths.forChange(to), async (path) => {
      await copyFile(source, path);
      // The app must be able to change the copy even if the source is write-protected.
      await chmod(path, 0o600);
    });
  }

  async move(from: string, to: string): Promise<void> {
    const target = this.paths.forChange(to);
    await mkdir(dirname(target), { recursive: true });
    const source = this.paths.forChange(from);
    await whenFree(() => rename(source, target));
  }

  /** Synchronous, so that a page that is reloaded never sees moves of its predecessor still in progress. */
  moveAll(moves: readonly { from: string; to: string }[]): void {
    for (const { from, to } of moves) {
      const target = this.paths.forChange(to);
      mkdirSync(dirname(target), { recursive: true });
      const source = this.paths.forChange(from);
      whenFreeSync(() => renameSync(source, target));
    }
  }
}

/** Has `fill` write a temporary file, flushes it to the disk and then renames it to `path`. */
export async function writeAside(path: string, fill: (temporary: string) => Promise<void>): Promise<void> {
  const folder = dirname(path);
  await mkdir(folder, { recursive: true });
  const temporary = join(folder, `${ownMark}${randomBytes(6).toString("hex")}.part`);
  try {
    const filled = fill(temporary).then(() => true);
    // Flushed while it is being written, so that the last flush is short. The file may not exist yet, or still be
    // write-protected.
    while (!(await Promise.race([filled, pause(FLUSH_EVERY, false)]))) {
      const file = await open(temporary, "r+").catch(() => null);
      if (file) await flush(file);
    }
    await flush(await open(temporary, "r+"));
    await whenFree(() => rename(temporary, path));
  } catch (error) {
    await rm(temporary, { force: true });
    throw error;
  }
}

/**
 * Like `writeAside`, but `fill` gets a stream. Ends only when its file is closed: one that is still being opened when
 * the source fails would appear after everything was cleared away.
 */
export async function pourAside(
  path: string,
  fill: (file: WriteStream) => Promise<void>,
  highWaterMark?: number,
): Promise<void> {
  await writeAside(path, async (temporary) => {
    // What fails before `fill` listens still fails the pipeline; without a listener it would end the host.
    const file = createWriteStream(temporary, { highWaterMark }).on("error", () => {});
    const closed = new Promise<void>((resolve) => file.once("close", resolve));
    await fill(file).finally(() => {
      file.destroy();
      return closed;
    });
  });
}

const flush = (file: FileHandle): Promise<void> => file.datasync().finally(() => file.close());

/** Removes temporary files that a killed host has left behind. */
export async function removeTemporaries(folder: string): Promise<void> {
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => []);
  for (const entry of entries) {
    if (entry.isDirectory()) await removeTemporaries(join(folder, entry.name));
    else if (TEMPORARY.test(entry.name) && !entry.name.startsWith(ownMark)) {
      await rm(join(folder, entry.name), { force: true });
    }
  }
}

export function failureOf(error: unknown): HostFailure {
  if (error instanceof HostFailure) return error;
  const message = error instanceof Error ? error.message : String(error);
  const code = error instanceof Error && "code" in error ? error.code : "";
  if (code === "ENOENT" || code === "ENOTDIR") return new HostFailure("missing", "There is no such file");
  if (code === "tooLarge") return new HostFailure(code, message);
  if (code === "EEXIST") return new HostFailure("exists", "It already exists");
  if (code === "EACCES" || code === "EPERM" || code === "EROFS") {
    return new HostFailure("denied", "The system does not allow it");
  }
  if (code === "ENOSPC" || code === "EDQUOT" || /disk is full/i.test(message)) {
    return new HostFailure("full", "The disk is full");
  }
  return new HostFailure("other", message);
}

function nullIfMissing(error: NodeJS.ErrnoException): null {
  if (error.code === "ENOENT" || error.code === "ENOTDIR") return null;
  throw error;
}

async function folderSize(path: string): Promise<number> {
  let size = 0;
  for (const entry of await readdir(path, { withFileTypes: true })) {
    const below = join(path, entry.name);
    if (entry.isDirectory()) size += await folderSize(below);
    else size += (await lstat(below).catch(nullIfMissing))?.size ?? 0;
  }
  return size;
}

async function digestOf(path: string, algorithm: string, start = 0, length = Infinity): Promise<string> {
  const hash = createHash(algorithm);
  await pipeline(createReadStream(path, { start, end: start + length - 1 }), hash);
  return hash.digest("hex");
}
