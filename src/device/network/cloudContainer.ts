// The folder "Documents" of the app's place in iCloud, which the system keeps in step with its other devices. On a
// computer it lies in the system's iCloud Drive. Paths are lists of plain names.

import { callHost } from "../host/host";
import type { FolderEntry } from "../host/hostProtocol";
import { files } from "../storage/files";

type Path = readonly string[];

/** Null when the device has no iCloud at the moment. */
const place = () => callHost<string | null>("folders/cloud", {});

async function addressOf(path: Path): Promise<string> {
  const container = await place();
  if (!container) throw new Error("iCloud is not available");
  return files.join(container, "Documents", ...path);
}

export const cloudContainer = {
  isAvailable: async (): Promise<boolean> => (await place()) !== null,

  /** A folder that is missing is made. */
  async list(folder: Path): Promise<FolderEntry[]> {
    const address = await addressOf(folder);
    await files.makeFolder(address);
    return files.list(address);
  },

  /** The old file stays until the new one is whole. */
  upload: async (from: string, path: Path): Promise<void> => files.copy(from, await addressOf(path)),

  /** Answers the file's size; undefined when it is not there. */
  async download(path: Path, to: string): Promise<number | undefined> {
    const address = await addressOf(path);
    const { exists, size } = await files.info(address);
    if (!exists) return undefined;
    await files.copy(address, to);
    return size;
  },

  /** What is not there is no failure. */
  remove: async (path: Path): Promise<void> => files.remove(await addressOf(path)),
};
