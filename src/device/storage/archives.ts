// Zip archives on the device.

import { callHost, callHostRaw } from "../host/host";
import { followProgress } from "../host/hostProgress";
import type { ArchiveEntry, PackedFile, TransferProgress } from "../host/hostProtocol";

export type { ArchiveEntry, PackedFile };

type OnProgress = (progress: TransferProgress) => void;

export const archives = {
  /** The files in it, in their stored order. */
  list: (path: string): Promise<ArchiveEntry[]> => callHost("archives/list", { path }),

  /** Writes one of its files to an address of the app. */
  extract: (path: string, name: string, to: string): Promise<void> =>
    callHost("archives/extract", { path, name, to }),

  /** The same for several at once. Answers the names of those that could be had. */
  extractAll: (path: string, wanted: { name: string; to: string }[]): Promise<string[]> =>
    callHost("archives/extractAll", { path, wanted }),

  /** The same, but it rejects unless there is room for all and each is a plain file with the right checksum. */
  async unpack(path: string, wanted: { name: string; to: string }[], onProgress: OnProgress): Promise<void> {
    await followProgress(await callHostRaw("archives/unpack", { path, wanted }), onProgress);
  },

  /** Writes an archive, whole or not at all. */
  async pack(packed: readonly PackedFile[], to: string, onProgress: OnProgress): Promise<void> {
    await followProgress(await callHostRaw("archives/pack", { packed, to }), onProgress);
  },
};
