// Zip archives, read entry by entry: none is ever held in memory.

import { createWriteStream } from "node:fs";
import { pipeline } from "node:stream/promises";
import { type Entry, getFileNameLowLevel, openPromise, type ZipFile } from "yauzl";
import type { ArchiveEntry } from "../src/device/hostProtocol";
import { writeAside } from "./files";
import { HostFailure, type Paths } from "./paths";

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
      const content = await archive.openReadStreamPromise(entry);
      return writeAside(target, (path) => pipeline(content, createWriteStream(path)));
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
        await writeAside(target, async (path) =>
          pipeline(await archive.openReadStreamPromise(entry), createWriteStream(path)),
        );
        written.push(name);
      } catch {
        // Its name is missing in the answer.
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
      const content = await archive.openReadStreamPromise(entry);
      await writeAside(target, (path) => pipeline(content, createWriteStream(path)));
    }
  }

  private open(address: string): Promise<ZipFile> {
    // As bytes: with texts, one odd name would make the whole archive unreadable.
    return openPromise(this.paths.forRead(address), { decodeStrings: false });
  }
}

async function* entriesOf(archive: ZipFile): AsyncGenerator<{ name: string; entry: Entry }> {
  for await (const entry of archive.eachEntry()) {
    const { generalPurposeBitFlag, fileNameRaw, extraFields } = entry;
    yield { name: getFileNameLowLevel(generalPurposeBitFlag, fileNameRaw, extraFields, false), entry };
  }
}
