// Zip archives on the device, without unpacking them.

import { callHost } from "./host";
import type { ArchiveEntry } from "./hostProtocol";

export type { ArchiveEntry };

export const archives = {
  /** The files in it, in their stored order. */
  list: (path: string): Promise<ArchiveEntry[]> => callHost("archives/list", { path }),

  /** Writes one of its files to an address of the app. */
  extract: (path: string, name: string, to: string): Promise<void> =>
    callHost("archives/extract", { path, name, to }),

  /** The same for several at once. Answers the names of those that could be had. */
  extractAll: (path: string, wanted: { name: string; to: string }[]): Promise<string[]> =>
    callHost("archives/extractAll", { path, wanted }),
};
