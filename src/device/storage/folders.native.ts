// Folders of the phone that a person picks, and books wherever they lie on it. The app may read them, on
// Android also after a restart, and never writes there.

import { Directory, type File } from "expo-file-system";
import { Platform } from "react-native";
import { DeviceError } from "../deviceError";
import type { ScannedBook } from "../host/hostProtocol";
import { STORAGE_ROOT } from "../system/permissions.native";
import type { FolderChoice } from "./folders";

/** The system has a picker of its own; null when it is left without a choice. */
export const pickBySystem = async (): Promise<{ name: string; uri: string } | null> => {
  try {
    const { name, uri } = await Directory.pickDirectoryAsync();
    // Android puts the name of the storage before the path.
    return { name: (Platform.OS === "android" && name.replace(/^[^:]*:/, "")) || name, uri };
  } catch (error) {
    if (/cancel/i.test(String(error))) return null;
    throw error;
  }
};

const hasOwnPicker = () => new DeviceError({ code: "other", message: "The phone has its own picker" });
export const browseFolders = async (_path?: string): Promise<FolderChoice> => Promise.reject(hasOwnPicker());
export const pickFolder = async (_path: string): Promise<string> => Promise.reject(hasOwnPicker());

/** iOS shows an app nothing but its own files and those that it was given, and a picked folder only until the app ends. */
export const canScanStorage = Platform.OS === "android";

/** The user's files with these extensions and at least this size. They have to allow it first. */
export async function scanStorage(
  extensions: readonly string[],
  leastSize: number,
  signal?: AbortSignal,
): Promise<ScannedBook[]> {
  const found: ScannedBook[] = [];
  const waiting = [new Directory(STORAGE_ROOT)];
  for (let folder = waiting.pop(); folder; folder = waiting.pop()) {
    if (signal?.aborted) throw new Error("The scan was given up");
    // The screen stays usable, and what cannot be read is passed over.
    await new Promise((resume) => setTimeout(resume));
    for (const entry of entriesOf(folder)) {
      // Other apps' own folders, which the system closes, and hidden ones.
      if (entry instanceof Directory) {
        if (!entry.name.startsWith(".") && entry.uri !== `${STORAGE_ROOT}Android/`) waiting.push(entry);
        continue;
      }
      const extension = entry.name.slice(entry.name.lastIndexOf(".") + 1).toLowerCase();
      if (!extensions.includes(extension) || entry.size < leastSize) continue;
      found.push({
        name: entry.name,
        path: entry.uri,
        folder: decodeURIComponent(folder.uri.replace(/^file:\/\//, "")),
        size: entry.size,
        mtime: entry.modificationTime ?? 0,
        extension,
      });
    }
  }
  return found;
}

function entriesOf(folder: Directory): (Directory | File)[] {
  try {
    return folder.list();
  } catch {
    return [];
  }
}
