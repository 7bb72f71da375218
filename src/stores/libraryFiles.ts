// Which covers and book files are on the device. Lists ask for every row that they draw, so the answer is at hand.

import { create } from "zustand";
import { cacheDirectory, type FolderEntry, files } from "@/device/files";
import { makeThumbnail } from "@/device/thumbnails";
import type { Book } from "@/kit/records";
import { bookFileName, bookFolder, coverFolder } from "@/services/libraryFolders";
import { useManagerStore } from "./managerStore";

interface LibraryFiles {
  /** Addresses of the covers by the key of their book. */
  covers: Readonly<Record<string, string>>;
  /** Where the small copy of a large cover is to be; it has none yet. */
  missingThumbnails: Readonly<Record<string, string>>;
  /** Names in the folder of book files; null until it has been read. */
  bookNames: ReadonlySet<string> | null;
}

export const useLibraryFiles = create<LibraryFiles>()(() => ({
  covers: {},
  missingThumbnails: {},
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
    const [books, ...pictures] = await Promise.all([bookFolder, coverFolder, thumbnailFolder].map(list));
    const bookNames = new Set(books?.map(({ name }) => name));
    useLibraryFiles.setState({ bookNames, ...readCovers(pictures[0] ?? [], pictures[1] ?? []) });
  }
}

function readCovers(entries: readonly FolderEntry[], thumbnails: readonly FolderEntry[]) {
  const covers: Record<string, string> = Object.create(null);
  const missingThumbnails: Record<string, string> = Object.create(null);
  const thumbnailNames = new Set(thumbnails.map(({ name }) => name));
  for (const { name, modified, size } of entries) {
    const key = name.slice(0, Math.max(name.indexOf("."), 0));
    const thumbnail = `${key}-${modified}.jpg`;
    const hasThumbnail = thumbnailNames.has(thumbnail);
    const path = hasThumbnail ? files.join(thumbnailFolder, thumbnail) : files.join(coverFolder, name);
    // The address changes with the picture, so that no older one is shown.
    covers[key] ??= `${files.pageAddress(path)}&v=${modified}`;
    if (!hasThumbnail && size > LARGE_COVER) missingThumbnails[key] = files.join(thumbnailFolder, thumbnail);
  }
  return { covers, missingThumbnails };
}

function list(folder: string): Promise<FolderEntry[]> {
  return files.list(folder).catch((error) => {
    if (error.code !== "missing") console.error("The library's files cannot be listed", error);
    return [];
  });
}

const asked = new Set<string>();
let shrinking = Promise.resolve();

/** Makes the small copy of a cover that is on the screen, if it needs one. The next reading of the folders finds it. */
export function shrinkCover(key: string): void {
  const { covers, missingThumbnails } = useLibraryFiles.getState();
  const address = covers[key];
  const thumbnail = missingThumbnails[key];
  if (!address || !thumbnail || asked.has(thumbnail)) return;
  asked.add(thumbnail);
  // One at a time, beside whatever the reader does. A picture that cannot be drawn stays as it is.
  shrinking = shrinking.then(() => makeThumbnail(address, thumbnail, THUMBNAIL_HEIGHT).catch(() => {}));
}

/** The address of a book's cover for an image view, or nothing. */
export function useCover(key: string): string | undefined {
  return useLibraryFiles((state) => state.covers[key]);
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
