// Reads RAR, 7z, tar and zip archives by the 7-Zip program, in a worker. The program loads the archive by range
// requests, and its output goes directly into blobs.

import SevenZip from "7z-wasm";
import { BookError } from "../../host";
import { engineErrorTexts } from "../../protocol";

export interface Entry {
  name: string;
  size: number;
}

export interface Listing {
  /** All files in their stored order. */
  entries: Entry[];
  /** All files are compressed as one stream, so reading one requires unpacking those before it. */
  isSolid: boolean;
}

interface Source {
  size: number;
  read(start: number, end: number): Uint8Array;
}

/** Larger files are skipped, since no picture is this large. */
const largestFile = 200_000_000;
/** The same limit for an archive inside a compressed file, such as .tar.xz. */
const largestArchive = 2_000_000_000;
/** After this many chunks, they are combined into a blob, which the browser may move to the disk. */
const mostParts = 200;

export class SevenZipArchive {
  private constructor(
    private readonly program: WebAssembly.Module,
    private source: Source,
  ) {}

  static async open(url: string, size: number, isGzip: boolean): Promise<SevenZipArchive> {
    const code = await (await fetch(new URL("../archives/7zz.wasm", location.href))).arrayBuffer();
    return new SevenZipArchive(
      await WebAssembly.compile(code),
      isGzip ? await gunzip(url) : ranged(url, size),
    );
  }

  async list(): Promise<Listing> {
    const output = await this.#run(["l", "-slt"], []);
    const [head = "", body = ""] = output.split("\n----------\n");
    if (/^Encrypted = \+|Wrong password/m.test(output)) throw new BookError(engineErrorTexts.protected);
    const type = head.match(/^Type = (\w+)/m)?.[1];
    if (!type) throw new BookError(engineErrorTexts.damaged);
    // These formats compress a single file: here, the actual archive.
    if (/^(xz|bzip2|zstd|lzma)/i.test(type) && !this.#isUnwrapped) {
      await this.#unwrap();
      return this.list();
    }
    const entries = body
      .split("\n\n")
      .filter((entry) => /^Path = /m.test(entry) && !/^(Folder = \+|Attributes = D)/m.test(entry))
      .map((entry) => ({
        name: entry.match(/^Path = (.*)$/m)?.[1] ?? "",
        size: Number(entry.match(/^Size = (\d+)$/m)?.[1] ?? 0),
      }));
    return { entries, isSolid: /^Solid = \+/m.test(head) };
  }

  /** Passes on the named files, or all, as they are unpacked. A damaged file yields its beginning. */
  async unpack(names: string[], take: (file: Blob) => void, largest = largestFile): Promise<void> {
    await this.#run(["e", "-y", "-spd", "-ssc", "-bso0", "-bsp0", "-o/out"], names, take, largest);
  }

  #isUnwrapped = false;

  async #unwrap(): Promise<void> {
    this.#isUnwrapped = true;
    let inner = new Blob();
    await this.unpack(
      [],
      (file) => {
        inner = file;
      },
      largestArchive,
    );
    if (!inner.size) throw new BookError(engineErrorTexts.damaged);
    this.source = ranged(URL.createObjectURL(inner), inner.size);
  }

  /** The program can run only once, so each command gets a new instance. Returns its output. */
  async #run(
    command: string[],
    names: string[],
    take?: (file: Blob) => void,
    largest = largestFile,
  ): Promise<string> {
    const lines: string[] = [];
    const options = {
      print: (line: string) => lines.push(line),
      printErr: (line: string) => lines.push(line),
      instantiateWasm: (imports: WebAssembly.Imports, ready: (instance: WebAssembly.Instance) => void) =>
        void WebAssembly.instantiate(this.program, imports).then(ready),
    };
    const { FS, WORKERFS, callMain } = await SevenZip(options);

    // This file system expects blobs, but uses only these two properties.
    Object.assign(WORKERFS, { reader: { readAsArrayBuffer: ({ bytes }: { bytes: Uint8Array }) => bytes } });
    const slice = (start: number, end: number) => {
      const bytes = this.source.read(start, Math.min(end, this.source.size));
      return { bytes, size: bytes.length };
    };
    FS.mkdir("/in");
    FS.mount(WORKERFS, { blobs: [{ name: "archive", data: { size: this.source.size, slice } }] }, "/in");

    const { write, close } = FS;
    let parts: BlobPart[] = [];
    let written = 0;
    FS.write = (stream, buffer, offset, length, ...rest) => {
      if (!FS.isFile(stream.object.mode)) return write(stream, buffer, offset, length, ...rest);
      written += length;
      if (written <= largest) parts.push(new Uint8Array(buffer.buffer, offset, length).slice());
      if (parts.length > mostParts) parts = [new Blob(parts)];
      return length;
    };
    FS.close = (stream) => {
      if (stream.isWrite && written && written <= largest) take?.(new Blob(parts));
      if (stream.isWrite) [parts, written] = [[], 0];
      close(stream);
    };

    try {
      // Without any password argument, the program would prompt for one.
      callMain([...command, "-p-", "-sccUTF-8", "--", "/in/archive", ...names]);
    } catch (error) {
      if (error instanceof BookError) throw error;
      // If it can't open an archive, the program throws an exit code: for a wrong
      // password, or if the file is no archive.
      if (command[0] === "l" && typeof error === "number") lines.push("Wrong password");
    }
    return lines.join("\n");
  }
}

/** A gzip file can only be read from its beginning. */
async function gunzip(url: string): Promise<Source> {
  const reader = (await fetch(url)).body?.pipeThrough(new DecompressionStream("gzip")).getReader();
  const blobs: Blob[] = [];
  let parts: BlobPart[] = [];
  for (;;) {
    // Everything before a damaged part can still be used.
    const part = await reader?.read().catch(() => undefined);
    if (!part?.value) break;
    if (parts.push(part.value) < mostParts) continue;
    blobs.push(new Blob(parts));
    parts = [];
  }
  const whole = new Blob([...blobs, ...parts]);
  return ranged(URL.createObjectURL(whole), whole.size);
}

/**
 * The headers of the entries are read again for every command and are therefore
 * cached. Their content is read ahead once.
 */
const headLength = 4096;
const aheadLength = 1 << 20;
const mostHeads = 5000;

function ranged(url: string, size: number): Source {
  const heads = new Map<number, Uint8Array>();
  let last = { start: 0, bytes: new Uint8Array() as Uint8Array };
  const load = (start: number, length: number) => {
    const request = new XMLHttpRequest();
    request.open("GET", url, false);
    request.responseType = "arraybuffer";
    request.setRequestHeader("Range", `bytes=${start}-${Math.min(start + length, size) - 1}`);
    try {
      request.send();
    } catch (error) {
      throw new BookError(engineErrorTexts.notFound, error);
    }
    if (request.status >= 300) throw new BookError(engineErrorTexts.notFound);
    return { start: request.status === 206 ? start : 0, bytes: new Uint8Array(request.response) };
  };
  const read = (start: number, end: number) => {
    if (start < last.start || end > last.start + last.bytes.length) {
      const isHead = end - start <= headLength;
      const known = isHead ? heads.get(start) : undefined;
      last = known
        ? { start, bytes: known }
        : load(start, isHead ? headLength : Math.max(aheadLength, end - start));
      if (isHead && last.start === start && heads.size < mostHeads) heads.set(start, last.bytes);
    }
    return last.bytes.subarray(start - last.start, end - last.start);
  };
  return { size, read };
}
