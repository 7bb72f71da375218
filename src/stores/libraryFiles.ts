// Which covers and book files are on the device. Lists ask for every row that they draw, so the answer is at hand.

import { create } from "zustand";
import { makeThumbnail } from "@/device/pictures/thumbnails";
import { cacheDirectory, type FolderEntry, files } from "@/device/storage/files";
import type { Book } from "@/kit/records/records";
import { turns } from "@/kit/util/inTurn";
import { bookFileName, bookFolder, coverFolder } from "@/services/library/libraryFolders";
import { useManagerStore } from "./managerStore";

interface LibraryFiles {
  /** By the key of their book. */
  covers: ReadonlyMap<string, FolderEntry>;
  /** Names of the small copies that large covers have. */
  thumbnails: ReadonlySet<string>;
  /** Names in the folder of book files; null until it has been read. */
  bookNames: ReadonlySet<string> | null;
}

const useLibraryFiles = create<LibraryFiles>()(() => ({
  covers: new Map(),
  thumbnails: new Set(),
  bookNames: null,
}));

const thumbnailFolder = files.join(cacheDirectory, "covers");
/** Enough for three times the size at which lists show a cover. */
const THUMBNAIL_HEIGHT = 390;
const LARGE_COVER = 60_000;

let reading: Promise<void> | null = null;
let isOutdated = false;

/** Reads the folders again. Calls that come while they are being read lead to one more reading. */
export function fetchLibraryFiles(): Promise<void> {
  isOutdated = true;
  reading ??= readUntilFresh().finally(() => {
    reading = null;
  });
  return reading;
}

async function readUntilFresh(): Promise<void> {
  while (isOutdated) {
    isOutdated = false;
    const [books, thumbnails, covers] = await Promise.all([
      read(files.names, bookFolder),
      read(files.names, thumbnailFolder),
      read(files.list, coverFolder),
    ]);
    useLibraryFiles.setState({
      bookNames: new Set(books),
      thumbnails: new Set(thumbnails),
      // Of several, the first in the folder counts.
      covers: new Map(covers.toReversed().map((cover) => [cover.name.split(".")[0] ?? "", cover])),
    });
  }
}

function read<Entry>(from: (folder: string) => Promise<Entry[]>, folder: string): Promise<Entry[]> {
  return from(folder).catch((error) => {
    if (error.code !== "missing") console.error("The library's files cannot be listed", error);
    return [];
  });
}

const asked = new Set<string>();
const inTurn = turns();

/** Makes the small copy of a cover that is on the screen, if it needs one. The next reading of the folders finds it. */
export function shrinkCover(key: string): void {
  const { covers, thumbnails } = useLibraryFiles.getState();
  const cover = covers.get(key);
  const name = cover && thumbnailName(key, cover);
  if (!name || cover.size <= LARGE_COVER || thumbnails.has(name) || asked.has(name)) return;
  asked.add(name);
  const address = files.pageAddress(files.join(coverFolder, cover.name));
  const thumbnail = files.join(thumbnailFolder, name);
  // One at a time, beside whatever the reader does. A picture that cannot be drawn stays as it is.
  inTurn(() => makeThumbnail(address, thumbnail, THUMBNAIL_HEIGHT)).catch(() => {});
}

/** The address of a book's cover for an image view, or nothing. */
export function useCover(key: string): string | undefined {
  return useLibraryFiles(({ covers, thumbnails }) => {
    const cover = covers.get(key);
    if (!cover) return undefined;
    const thumbnail = thumbnailName(key, cover);
    return thumbnails.has(thumbnail)
      ? addressOf(thumbnailFolder, thumbnail, cover.modified)
      : addressOf(coverFolder, cover.name, cover.modified);
  });
}

/** Whether `useCover` can tell yet. */
export function useCoversKnown(): boolean {
  return useLibraryFiles(({ bookNames }) => bookNames !== null);
}

const thumbnailName = (key: string, { modified }: FolderEntry) => `${key}-${modified}.jpg`;

/** Changes with the picture, so that no older one is shown. */
function addressOf(folder: string, name: string, modified: number): string {
  const address = files.pageAddress(files.join(folder, name));
  return `${address}${address.includes("?") ? "&" : "?"}v=${modified}`;
}

/** Whether the book's file is on this device; until that is known, it counts as there. */
export function isLocal(book: Book, { bookNames } = useLibraryFiles.getState()): boolean {
  return bookNames?.has(bookFileName(book)) ?? true;
}

export function useIsLocal(book: Book): boolean {
  return useLibraryFiles((state) => isLocal(book, state));
}

// Both counters rise when covers or book files may have changed.
useManagerStore.subscribe((state, before) => {
  const isChanged = state.renderFlag !== before.renderFlag || state.renderBookKey !== before.renderBookKey;
  if (isChanged) void fetchLibraryFiles();
});
// This module comes with the first row of a list, when the counters have risen already.
void fetchLibraryFiles();
