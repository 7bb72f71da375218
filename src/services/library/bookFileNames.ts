// Caches the names of the book files on this device, because lists check them for every row.

import { bookFolder, entriesOf } from "./libraryFolders";

let names: Promise<ReadonlySet<string>> | null = null;

export const bookFileNames = {
  read(): Promise<ReadonlySet<string>> {
    const reading =
      names ?? entriesOf(bookFolder).then((entries) => new Set(entries.map(({ name }) => name)));
    names = reading;
    reading.catch(() => {
      if (names === reading) names = null;
    });
    return reading;
  },

  /** Call this after changing the folder. */
  clear(): void {
    names = null;
  },
};
