// Book files have no journal: the listings of both sides tell what has to go where.

import type { ListedFile } from "../drives/syncUtil";
import type { Book } from "../records/records";

export interface FileTask extends ListedFile {
  folder: "book" | "cover";
  direction: "up" | "down" | "none";
  /** The names of the book's other files on either side, which go when this one has arrived. */
  replaces?: { local: string[]; cloud: string[] };
  /** What the drive was owed for this cover when the task was planned. */
  debt?: string;
}

export interface Listings {
  local: readonly ListedFile[];
  cloud: readonly ListedFile[];
}

export type BookFile = Pick<Book, "key" | "format" | "size">;

/**
 * The key of the book that a file belongs to, "KEY.type" or "cache-KEY.zip". Keys are numbers: any other name is the
 * user's own, and gives nothing.
 */
export function bookKeyOf(name: string): string | undefined {
  return /^cache-(\d+)\.zip$/.exec(name)?.[1] ?? /^(\d+)\.\w+$/.exec(name)?.[1];
}

export function syncBook(listings: Listings, books: readonly BookFile[], mayDownload: boolean): FileTask[] {
  const keys = new Set(books.map(({ key }) => key));
  // Both sides may still have files of books that were deleted.
  return plan(wholeFiles(listings, books), mayDownload).filter(({ name }) => keys.has(bookKeyOf(name) ?? ""));
}

/** Whether a book's file is on neither side: the device that has it is then still sending its files. */
export function isAnyBookAwaited(listings: Listings, books: readonly BookFile[]): boolean {
  const { local, cloud } = wholeFiles(listings, books);
  const present = new Set([...local, ...cloud].map(({ name }) => bookKeyOf(name)));
  return books.some(({ key }) => !present.has(key));
}

/** A file that is empty, or smaller than its record says, was cut on its way: it is sent again, and not fetched. */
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

/** Starts the tasks in order, so many at a time; one at a time for drives that bear no more. Answers their results. */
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
