// Which covers and book files are on the device. Lists ask for every row that they draw, so the answer is at hand.

import { create } from "zustand";
import { documentDirectory, type FolderEntry, files } from "@/device/files";
import { useManagerStore } from "./managerStore";

interface LibraryFiles {
  /** Addresses of the covers by the key of their book. */
  covers: Readonly<Record<string, string>>;
  /** Names in the folder of book files; null until it has been read. */
  bookNames: ReadonlySet<string> | null;
}

export const useLibraryFiles = create<LibraryFiles>()(() => ({ covers: {}, bookNames: null }));

const coverFolder = files.join(documentDirectory, "cover");
const bookFolder = files.join(documentDirectory, "book");
let isReading: Promise<void> | null = null;
let isOutdated = false;

/** Reads both folders again. Calls that come while they are being read lead to one more reading. */
export function fetchLibraryFiles(): Promise<void> {
  isOutdated = true;
  isReading ??= readUntilFresh().finally(() => {
    isReading = null;
  });
  return isReading;
}

async function readUntilFresh(): Promise<void> {
  while (isOutdated) {
    isOutdated = false;
    const [covers, books] = await Promise.all([list(coverFolder), list(bookFolder)]);
    const addresses: Record<string, string> = Object.create(null);
    for (const { name, modified } of covers) {
      const key = name.slice(0, Math.max(name.indexOf("."), 0));
      // The address changes with the picture, so that no older one is shown.
      addresses[key] ??= `${files.pageAddress(files.join(coverFolder, name))}&v=${modified}`;
    }
    useLibraryFiles.setState({ covers: addresses, bookNames: new Set(books.map(({ name }) => name)) });
  }
}

function list(folder: string): Promise<FolderEntry[]> {
  return files.list(folder).catch((error) => {
    if (error.code !== "missing") console.error("The library's files cannot be listed", error);
    return [];
  });
}

/** The address of a book's cover for an image view, or nothing. */
export function useCover(key: string): string | undefined {
  return useLibraryFiles((state) => state.covers[key]);
}

/** Whether the book's file is on this device; until that is known, it counts as there. */
export function useIsLocal({ key, format }: { key: string; format: string }): boolean {
  return useLibraryFiles(({ bookNames }) => bookNames?.has(`${key}.${format.toLowerCase()}`) ?? true);
}

// Both counters rise when covers or book files may have changed.
useManagerStore.subscribe((state, before) => {
  const isChanged = state.renderFlag !== before.renderFlag || state.renderBookKey !== before.renderBookKey;
  if (isChanged) void fetchLibraryFiles();
});
