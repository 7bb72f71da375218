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

/** Leaves out files that are empty or smaller than their book's record says: these are incomplete transfers. */
function wholeFiles({ local, cloud }: Listings, books: readonly BookFile[]): Listings {
  const sizes = new Map(books.map(({ key, format, size }) => [`${key}.${format.toLowerCase()}`, size]));
  const isOurs = ({ name }: ListedFile) => bookKeyOf(name) !== undefined;
  // Some records' sizes are a few bytes off.
  const isWhole = (file: ListedFile) =>
    isOurs(file) && file.size >= Math.max(1, (sizes.get(file.name) ?? 0) - 10);
  const tellsNoSizes = cloud.length > 1 && cloud.every(({ size }) => size === 0);
  return { local: local.filter(isWhole), cloud: cloud.filter(tellsNoSizes ? isOurs : isWhole) };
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
