// A zip archive on the local server whose entries are fetched when they are wanted: the first page of a book
// does not wait for the last picture.

import type { Entry } from "./mendZip";
import { fetchRange } from "./ranges";
import {
  type Archive,
  archiveOfEntries,
  contentOf,
  directoryOf,
  isZip,
  openZip,
  readDirectory,
  unpackEntry,
  unpackStart,
} from "./zip";

/** Asking for less saves no time. */
const block = 32_768;
const headBlocks = 4;
/** A book that is being read comes whole after a while, up to this size: reading on then needs no server. */
const largestKept = 64_000_000;
const restDelay = 150;
const restStep = 16 * block;

/** A file of which only some blocks have come so far. */
class Blocks {
  readonly bytes: Uint8Array;
  readonly #asked = new Map<number, Promise<void>>();

  constructor(
    private readonly url: string,
    size: number,
    private readonly signal?: AbortSignal,
  ) {
    this.bytes = new Uint8Array(size);
  }

  put(start: number, bytes: Uint8Array): void {
    this.bytes.set(bytes, start);
    const end = start + bytes.length;
    const last = end === this.bytes.length ? Math.ceil(end / block) : Math.floor(end / block);
    for (let at = Math.ceil(start / block); at < last; at++) this.#asked.set(at, Promise.resolve());
  }

  async need(start: number, end: number): Promise<void> {
    const last = Math.ceil(Math.min(end, this.bytes.length) / block);
    const coming = new Set<Promise<void>>();
    for (let at = Math.floor(start / block); at < last; at++)
      coming.add(this.#asked.get(at) ?? this.#ask(at, last));
    await Promise.all(coming);
  }

  /** One request for all blocks from the first on that nobody has asked for. */
  #ask(first: number, last: number): Promise<void> {
    const wanted: number[] = [];
    for (let at = first; at < last && !this.#asked.has(at); at++) wanted.push(at);
    const start = first * block;
    const answer = fetchRange(this.url, start, start + wanted.length * block, this.signal).then(({ bytes }) =>
      this.bytes.set(bytes, start),
    );
    for (const at of wanted) this.#asked.set(at, answer);
    answer.catch(() => {
      for (const at of wanted) this.#asked.delete(at);
    });
    return answer;
  }

  async fetchRest(): Promise<void> {
    for (let at = 0; at < this.bytes.length; at += restStep) await this.need(at, at + restStep);
  }
}

/** Nothing for a file that is no zip archive, or whose list of entries is damaged: that one has to be read whole. */
export async function openRemoteZip(
  url: string,
  isKept: boolean,
  signal?: AbortSignal,
): Promise<Archive | undefined> {
  const [head, tail] = await Promise.all([
    fetchRange(url, 0, headBlocks * block, signal),
    fetchRange(url, -2 * block, undefined, signal),
  ]);
  if (!isZip(head.bytes) || !head.size || tail.size !== head.size) return undefined;
  const file = new Blocks(url, head.size, signal);
  file.put(0, head.bytes);
  file.put(head.size - tail.bytes.length, tail.bytes);
  const entries = await listIn(file, head.size - tail.bytes.length).catch(() => undefined);
  if (!entries?.size) return undefined;
  let rest: ReturnType<typeof setTimeout> | undefined;
  let mended: Archive | undefined;
  return archiveOfEntries(entries, async (name, entry, length) => {
    const wanted = length ?? entry.packed;
    clearTimeout(rest);
    // Its own header is rarely longer.
    await file.need(entry.at, entry.at + 500 + Math.min(wanted, entry.packed));
    if (!isZip(file.bytes.subarray(entry.at))) {
      // The list is wrong about this one.
      await file.need(0, head.size);
      mended ??= openZip(file.bytes);
      return mended.read(name);
    }
    const content = contentOf(file.bytes, entry).subarray(0, wanted);
    await file.need(content.byteOffset, content.byteOffset + content.length);
    clearTimeout(rest);
    if (isKept && head.size <= largestKept)
      rest = setTimeout(() => file.fetchRest().catch(console.warn), restDelay);
    return length ? unpackStart(content, entry) : unpackEntry(content, entry);
  });
}

async function listIn(file: Blocks, known: number): Promise<Map<string, Entry>> {
  const { at } = directoryOf(file.bytes, known);
  if (at < known) await file.need(at, known + block);
  return readDirectory(file.bytes);
}
