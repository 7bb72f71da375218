// Zip archives, read and written entry by entry: none is ever held in memory.

import { isUtf8 } from "node:buffer";
import { createReadStream, type ReadStream, type WriteStream } from "node:fs";
import { stat, statfs } from "node:fs/promises";
import { PassThrough } from "node:stream";
import { pipeline } from "node:stream/promises";
import { crc32 } from "node:zlib";
import { type Entry, getFileNameLowLevel, openPromise, type ZipFile } from "yauzl";
import { ZipFile as ZipWriter } from "yazl";
import type { ArchiveEntry, PackedFile, TransferProgress } from "../src/device/host/hostProtocol";
import { LARGEST_SHOWN } from "../src/device/largest";
import { pourAside } from "./files";
import { HostFailure, type Paths } from "./paths";

/** For long operations: reports progress, and aborts when the page has cancelled the request. */
interface Watch {
  report: (progress: TransferProgress) => void;
  signal: AbortSignal;
}

const CHUNK = 1 << 20;
const UTF8_NAME = 0x800;

export class Archives {
  constructor(private readonly paths: Paths) {}

  async list(address: string): Promise<ArchiveEntry[]> {
    const entries: ArchiveEntry[] = [];
    for await (const { name, entry } of entriesOf(await this.open(address))) {
      if (!name.endsWith("/")) entries.push({ name, size: entry.uncompressedSize });
    }
    return entries;
  }

  /** Writes one file of the archive to an address. */
  async extract(address: string, wanted: string, to: string): Promise<void> {
    const target = this.paths.forChange(to);
    const archive = await this.open(address);
    for await (const { name, entry } of entriesOf(archive)) {
      if (name !== wanted) continue;
      await this.writeShown(archive, entry, target);
      return;
    }
    throw new HostFailure("missing", "There is no such file in the archive");
  }

  /** Writes files of the archive to their addresses, and answers their names. A damaged one does not stop the others. */
  async extractAll(address: string, wanted: Map<string, string>): Promise<string[]> {
    const targets = new Map([...wanted].map(([name, to]) => [name, this.paths.forChange(to)]));
    const archive = await this.open(address);
    const written: string[] = [];
    for await (const { name, entry } of entriesOf(archive)) {
      const target = targets.get(name);
      if (!target) continue;
      try {
        await this.writeShown(archive, entry, target);
        written.push(name);
      } catch {
        // Reported by leaving its name out of the result.
      }
      targets.delete(name);
      if (targets.size === 0) break;
    }
    return written;
  }

  /** Unpacks an archive into a folder; files of the same names are replaced, others stay. */
  async unzip(address: string, to: string): Promise<void> {
    const archive = await this.open(address);
    for await (const { name, entry } of entriesOf(archive)) {
      if (name.endsWith("/")) continue;
      const below = name.split("/").map(encodeURIComponent).join("/");
      const target = this.paths.forChange(`${to.replace(/\/$/, "")}/${below}`);
      await writeEntry(archive, entry, target);
    }
  }

  /** Writes an archive of these files, and answers its size. */
  async pack(
    packed: readonly PackedFile[],
    to: string,
    { report, signal }: Watch,
  ): Promise<{ size: number }> {
    const target = this.paths.forChange(to);
    const sources = await Promise.all(
      packed.map(async (file) => {
        const path = this.paths.forRead(file.from);
        const { size, mtime } = await stat(path);
        return { ...file, path, size, mtime };
      }),
    );
    const progress = { done: 0, total: sources.reduce((sum, { size }) => sum + size, 0) };
    await this.needRoom(progress.total);
    const fill = async (file: WriteStream) => {
      const archive = new ZipWriter();
      const output = archive.outputStream.pipe(new PassThrough());
      const fail = (error: Error) => output.destroy(error);
      archive.on("error", fail);
      let reading: ReadStream | undefined;
      for (const { name, path, size, mtime, compress } of sources) {
        archive.addReadStreamLazy(name, { size, mtime, compress }, (give) => {
          reading = createReadStream(path, { highWaterMark: CHUNK }).on("error", fail);
          give(null, reading);
          reading.on("data", (chunk) => {
            progress.done += chunk.length;
            report(progress);
          });
        });
      }
      archive.end();
      await pipeline(output, file, { signal }).finally(() => reading?.destroy());
    };
    await pourAside(target, fill, CHUNK);
    return { size: (await stat(target)).size };
  }

  /** Like `extractAll`, but a file that is damaged, missing or a link fails the whole. Answers the bytes written. */
  async unpack(address: string, wanted: Map<string, string>, watch: Watch): Promise<{ size: number }> {
    const sizes = (await this.list(address)).map(({ name, size }) => (wanted.has(name) ? size : 0));
    // yauzl rejects an entry that is larger than its header says.
    const progress = { done: 0, total: sizes.reduce((sum, size) => sum + size, 0) };
    await this.needRoom(progress.total);
    const missing = new Set(wanted.keys());
    const archive = await this.open(address);
    for await (const { name, entry } of entriesOf(archive)) {
      const to = wanted.get(name);
      if (!to) continue;
      if (isLink(entry)) throw new HostFailure("other", `${name} is a link`);
      async function* checked(chunks: AsyncIterable<Buffer>) {
        let sum = 0;
        for await (const chunk of chunks) {
          sum = crc32(chunk, sum);
          progress.done += chunk.length;
          watch.report(progress);
          yield chunk;
        }
        if (sum !== entry.crc32) throw new HostFailure("other", `${name} is damaged`);
      }
      await pourAside(this.paths.forChange(to), async (file) => {
        const content = await archive.openReadStreamPromise(entry);
        await pipeline(content, checked, file, { signal: watch.signal });
      });
      missing.delete(name);
    }
    if (missing.size > 0) throw new HostFailure("missing", "There is no such file in the archive");
    return { size: progress.done };
  }

  /**
   * For what is looked at and thrown away: a few kilobytes can unpack to any size, and must not fill the disk. The size
   * in the header is a limit, because yauzl ends an entry that goes on after it.
   */
  private async writeShown(archive: ZipFile, entry: Entry, target: string): Promise<void> {
    const { uncompressedSize: size } = entry;
    if (size > LARGEST_SHOWN) throw new HostFailure("tooLarge", "The file in the archive is too large");
    // A comic has many pages, so each leaves as much room as it takes.
    await this.needRoom(2 * size);
    await writeEntry(archive, entry, target);
  }

  private async needRoom(bytes: number): Promise<void> {
    const { bavail, bsize } = await statfs(this.paths.root("cache"));
    if (bytes > bavail * bsize) throw new HostFailure("full", "The disk is full");
  }

  private open(address: string): Promise<ZipFile> {
    // Names as bytes: if yauzl decoded them, a single invalid name would make the whole archive unreadable.
    return openPromise(this.paths.forRead(address), { decodeStrings: false });
  }
}

/** Opened only when it is read: damage that nobody waits for would end the host. */
const writeEntry = (archive: ZipFile, entry: Entry, target: string): Promise<void> =>
  pourAside(target, async (file) => pipeline(await archive.openReadStreamPromise(entry), file));

async function* entriesOf(archive: ZipFile): AsyncGenerator<{ name: string; entry: Entry }> {
  for await (const entry of archive.eachEntry()) {
    const { generalPurposeBitFlag, fileNameRaw, extraFields } = entry;
    // Many programs write UTF-8 names without setting the flag.
    const flags = generalPurposeBitFlag | (isUtf8(fileNameRaw) ? UTF8_NAME : 0);
    yield { name: getFileNameLowLevel(flags, fileNameRaw, extraFields, false), entry };
  }
}

/** The upper half of the attributes is a Unix file mode. */
const isLink = (entry: Entry): boolean => ((entry.externalFileAttributes >>> 16) & 0o170000) === 0o120000;
