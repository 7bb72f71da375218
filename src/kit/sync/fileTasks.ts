// Plans which book files are uploaded and downloaded. They have no journal entries, so the listings of both sides
// decide.

import type { ListedFile } from "../drives/syncUtil";
import type { Book } from "../records/records";

export interface FileTask extends ListedFile {
  folder: "book" | "cover";
  direction: "up" | "down" | "none";
  /** The book's other covers on either side, to be deleted after the transfer. */
  replaces?: { local: string[]; cloud: string[] };
  /** The MD5 of the cover that was chosen for the book when the task was planned. */
  chosen?: string;
  /** The note in `pendingOnDrive.ts` that this task settles. */
  pending?: string;
}

export interface Listings {
  local: readonly ListedFile[];
  cloud: readonly ListedFile[];
}

export type BookFile = Pick<Book, "key" | "format" | "size">;

/**
 * The key of the book that a file belongs to, from the names "KEY.type" and "cache-KEY.zip". Undefined for other names:
 * those are the user's own files.
 */
export function bookKeyOf(name: string): string | undefined {
  return /^cache-(\d+)\.zip$/.exec(name)?.[1] ?? /^(\d+)\.\w+$/.exec(name)?.[1];
}

export function syncBook(listings: Listings, books: readonly BookFile[], mayDownload: boolean): FileTask[] {
  const keys = new Set(books.map(({ key }) => key));
  // Both sides may still have files of books that were deleted.
  return plan(wholeFiles(listings, books), mayDownload).filter(({ name }) => keys.has(bookKeyOf(name) ?? ""));
}

/** Whether some book's file is on neither side. Then another device still has to upload it. */
export function isAnyBookAwaited(listings: Listings, books: readonly BookFile[]): boolean {
  const { local, cloud } = wholeFiles(listings, books);
  const present = new Set([...local, ...cloud].map(({ name }) => bookKeyOf(name)));
  return books.some(({ key }) => !present.has(key));
}

/** An upload of this many bytes is complete. Some records' sizes are a few bytes off. */
export const leastWholeSize = (sizeInRecord: number): number => Math.max(1, sizeInRecord - 10);

/**
 * Leaves out incomplete uploads: files on the drive that are smaller than their book's record says. A file on this device
 * is always complete, even if the user has edited it since, so an upload of the same size is complete, too.
 */
function wholeFiles({ local, cloud }: Listings, books: readonly BookFile[]): Listings {
  const told = new Map(books.map(({ key, format, size }) => [`${key}.${format.toLowerCase()}`, size]));
  const held = new Map(local.map(({ name, size }) => [name, size]));
  const isOurs = ({ name }: ListedFile) => bookKeyOf(name) !== undefined;
  const isWhole = ({ name, size }: ListedFile) =>
    size >= Math.min(leastWholeSize(told.get(name) ?? 0), held.get(name) || Number.POSITIVE_INFINITY);
  const tellsNoSizes = cloud.length > 1 && cloud.every(({ size }) => size === 0);
  return {
    local: local.filter((file) => isOurs(file) && file.size > 0),
    cloud: cloud.filter((file) => isOurs(file) && (tellsNoSizes || isWhole(file))),
  };
}

function plan({ local, cloud }: Listings, mayDownload: boolean): FileTask[] {
  const onlyIn = (side: Listings["local"], other: Listings["local"], direction: FileTask["direction"]) => {
    const there = new Set(other.map(({ name }) => name));
    return side
      .filter(({ name }) => !there.has(name))
      .map(({ name, size }) => ({ folder: "book" as const, name, size, direction }));
  };
  return [...onlyIn(local, cloud, "up"), ...(mayDownload ? onlyIn(cloud, local, "down") : [])];
}

/** Runs at most `limit` tasks in parallel, and one at a time for "ftp" and "adrive". Answers the results in order. */
export async function runTasksWithLimit<Result>(
  tasks: readonly (() => Promise<Result>)[],
  limit: number,
  source: string,
): Promise<Result[]> {
  const results: Result[] = [];
  const waiting = tasks.entries();
  const work = async () => {
    for (const [at, task] of waiting) results[at] = await task();
  };
  await Promise.all(Array.from({ length: source === "ftp" || source === "adrive" ? 1 : limit }, work));
  return results;
}
