// Which covers and book files are on the device. Held in memory, as lists ask for every row.

import { create } from "zustand";
import { UnreadablePicture } from "@/device/pictures/drawAnew";
import { makeThumbnail } from "@/device/pictures/thumbnails";
import { cacheDirectory, type FolderEntry, files } from "@/device/storage/files";
import type { Book } from "@/kit/records/records";
import { isLightPicture, lightCover } from "@/kit/text/pictureHeader";
import { createQueue } from "@/kit/util/serialQueue";
import { makeLightCopy } from "@/services/display/lightPicture";
import { bookFileName, bookFolder, coverFolder } from "@/services/library/libraryFolders";
import { useManagerStore } from "./managerStore";

interface LibraryFiles {
  /** By book key. */
  covers: ReadonlyMap<string, FolderEntry>;
  /** The file names of the existing thumbnails of large covers. */
  thumbnails: ReadonlySet<string>;
  /** The thumbnails of covers that the window cannot show by itself. */
  replaced: ReadonlySet<string>;
  /** The file names in the folder `book/`; null until it has been read. */
  bookNames: ReadonlySet<string> | null;
}

const useLibraryFiles = create<LibraryFiles>()(() => ({
  covers: new Map(),
  thumbnails: new Set(),
  replaced: new Set(),
  bookNames: null,
}));

const thumbnailFolder = files.join(cacheDirectory, "covers");
/** Three times the height of covers in lists, for screens with a high pixel density. */
const THUMBNAIL_HEIGHT = 390;
/** Of a picture as high that is three times as wide. */
const THUMBNAIL_PIXELS = 3 * THUMBNAIL_HEIGHT ** 2;
const LARGE_COVER = 60_000;
const IMMENSE_COVER = 50_000_000;
const isLightCover = (picture: Uint8Array) => isLightPicture(picture, lightCover);

let reading: Promise<void> | null = null;
let isOutdated = false;

/** Reads the folders again. Calls during a run lead to one more run. */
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
      // If a book has several covers, the first in the folder counts.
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

const made = new Map<string, Promise<void>>();
const inTurn = createQueue();

/** Creates a thumbnail for a cover, if it needs one. It is used after the next call of `fetchLibraryFiles`. */
export function ensureThumbnail(key: string): void {
  const cover = useLibraryFiles.getState().covers.get(key);
  if (cover && cover.size > LARGE_COVER) void makeThumbnailOnce(key, cover);
}

/**
 * Puts the thumbnail in the place of a cover that the window cannot show, or not without standing still. Until it is
 * ready the book has a generated cover, and for good if nobody can draw its own.
 */
export async function replaceCover(key: string): Promise<void> {
  const { covers, replaced } = useLibraryFiles.getState();
  const cover = covers.get(key);
  const name = cover && thumbnailName(key, cover);
  if (!name || replaced.has(name)) return;
  useLibraryFiles.setState({ replaced: new Set([...replaced, name]) });
  await makeThumbnailOnce(key, cover);
  await fetchLibraryFiles();
}

function makeThumbnailOnce(key: string, cover: FolderEntry): Promise<void> {
  const name = thumbnailName(key, cover);
  const { thumbnails } = useLibraryFiles.getState();
  if (thumbnails.has(name) || thumbnails.has(markOfFailure(name))) return Promise.resolve();
  const making = made.get(name) ?? createThumbnail(cover, name);
  made.set(name, making);
  return making;
}

async function createThumbnail({ name: file, size }: FolderEntry, name: string): Promise<void> {
  const cover = files.join(coverFolder, file);
  const thumbnail = files.join(thumbnailFolder, name);
  try {
    // One at a time, to keep the app responsive.
    const isMade = await inTurn(
      async () => size <= IMMENSE_COVER && makeThumbnail(cover, thumbnail, THUMBNAIL_HEIGHT, isLightCover),
    );
    if (!isMade) await makeLightCopy(cover, thumbnail, THUMBNAIL_PIXELS);
  } catch (error) {
    console.warn("A cover gets no thumbnail", error);
    // Otherwise each start would try again.
    if (error instanceof UnreadablePicture)
      await files.write(files.join(thumbnailFolder, markOfFailure(name)), "").catch(console.error);
  }
}

/** The URL of a book's cover, or undefined. */
export function useCover(key: string): string | undefined {
  return useLibraryFiles(({ covers, thumbnails, replaced }) => {
    const cover = covers.get(key);
    if (!cover) return undefined;
    const thumbnail = thumbnailName(key, cover);
    if (thumbnails.has(thumbnail)) return addressOf(thumbnailFolder, thumbnail, cover.modified);
    return replaced.has(thumbnail) || thumbnails.has(markOfFailure(thumbnail))
      ? undefined
      : addressOf(coverFolder, cover.name, cover.modified);
  });
}

/** False until the folders have been read, and `useCover` knows the covers. */
export function useCoversKnown(): boolean {
  return useLibraryFiles(({ bookNames }) => bookNames !== null);
}

const thumbnailName = (key: string, { modified }: FolderEntry) => `${key}-${modified}.jpg`;

/** The name of a file that only says that there is no such thumbnail. */
const markOfFailure = (thumbnail: string) => thumbnail.replace(/jpg$/, "none");

/** The URL contains the file's date, so that a changed cover is not taken from the image cache. */
function addressOf(folder: string, name: string, modified: number): string {
  const address = files.pageAddress(files.join(folder, name));
  return `${address}${address.includes("?") ? "&" : "?"}v=${modified}`;
}

/** Whether the book's file is on this device. True until the folders have been read. */
export function isLocal(book: Book, { bookNames } = useLibraryFiles.getState()): boolean {
  return bookNames?.has(bookFileName(book)) ?? true;
}

export function useIsLocal(book: Book): boolean {
  return useLibraryFiles((state) => isLocal(book, state));
}

// Both counters increase when covers or book files may have changed.
useManagerStore.subscribe((state, before) => {
  const isChanged = state.renderFlag !== before.renderFlag || state.renderBookKey !== before.renderBookKey;
  if (isChanged) void fetchLibraryFiles();
});
// The module is loaded with the first list row, after the counters have changed for the first time.
void fetchLibraryFiles();
