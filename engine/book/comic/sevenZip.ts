// RAR, 7z, tar and zip archives through the 7-Zip program, in a worker. The program reads the archive from the server
// by ranges, and what it writes goes straight into blobs.

import SevenZip from "7z-wasm";
import { BookError } from "../../host";
import { engineErrorTexts } from "../../protocol";

export interface Entry {
  name: string;
  size: number;
}

export interface Listing {
  /** The files, in their stored order. */
  entries: Entry[];
  /** They are packed as one: none can be had without unpacking all before it. */
  isSolid: boolean;
}

interface Source {
  size: number;
  read(start: number, end: number): Uint8Array;
}

/** No picture is larger; what is, is not kept. */
const largestFile = 200_000_000;
/** The same for an archive inside another packing. */
const largestArchive = 2_000_000_000;
/** As many parts as this become a blob, which the browser may move to the disk. */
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
    // These pack a single file: the archive itself.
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

  /** Hands over the named files, or all, as they come. A damaged one comes as far as it goes. */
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

  /** The program is made to run once, so each command gets a fresh one. Answers what it printed. */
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

    // This file system takes blobs, and asks no more of them than this.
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
      // Without a password of some kind it would ask for one.
      callMain([...command, "-p-", "-sccUTF-8", "--", "/in/archive", ...names]);
    } catch (error) {
      if (error instanceof BookError) throw error;
      // It ends with a bare number where it can't open an archive: a wrong password, or no archive at all.
      if (command[0] === "l" && typeof error === "number") lines.push("Wrong password");
    }
    return lines.join("\n");
  }
}

/** Such an archive can only be read from its start. */
async function gunzip(url: string): Promise<Source> {
  const reader = (await fetch(url)).body?.pipeThrough(new DecompressionStream("gzip")).getReader();
  const blobs: Blob[] = [];
  let parts: BlobPart[] = [];
  for (;;) {
    // What came before a damage is still good.
    const part = await reader?.read().catch(() => undefined);
    if (!part?.value) break;
    if (parts.push(part.value) < mostParts) continue;
    blobs.push(new Blob(parts));
    parts = [];
  }
  const whole = new Blob([...blobs, ...parts]);
  return ranged(URL.createObjectURL(whole), whole.size);
}

/** The heads of the entries are read again for every command, and are kept; their content is read ahead, once. */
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
