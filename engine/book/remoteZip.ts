// A zip archive on the local server whose entries are loaded on demand, so that the first
// page does not wait for the whole file.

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

/** Smaller requests are not faster. */
const block = 32_768;
const headBlocks = 4;
/**
 * Once the book is being read, the rest is loaded as well, up to this file size, so
 * that the server is no longer needed.
 */
const largestKept = 64_000_000;
const restDelay = 150;
const restStep = 16 * block;

/** A file that has been loaded only in part, in blocks. */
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

  /** Requests all blocks in this range that have not been requested yet. */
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

/** Null if the file is no zip archive, or if its central directory is damaged. It must then be loaded as a whole. */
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
    // Includes the local header, which is rarely longer.
    await file.need(entry.at, entry.at + 500 + Math.min(wanted, entry.packed));
    if (!isZip(file.bytes.subarray(entry.at))) {
      // The central directory is wrong about this entry, so the whole file is loaded.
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
