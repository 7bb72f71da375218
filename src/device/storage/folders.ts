// Folders of this device that a person picks. The app may read them, now and after a restart, and never writes there.

import { callHost } from "../host/host";
import type { ScannedBook } from "../host/hostProtocol";

export type { ScannedBook };

/** A phone's system has a picker of its own. */
export const pickBySystem: (() => Promise<{ name: string; uri: string } | null>) | undefined = undefined;

export const canScanStorage: boolean = true;

export interface FolderChoice {
  path: string;
  parent: string;
  folders: string[];
  /** The names of the files in it. */
  files: string[];
}

/** The folders inside a folder, for the picker; without a path, those of the user's home. */
export const browseFolders = (path?: string): Promise<FolderChoice> => callHost("folders/browse", { path });

/** Lets the app read this folder; answers its address for `files`. */
export const pickFolder = (path: string): Promise<string> => callHost("folders/pick", { path });

/** The user's files with these extensions and at least this size, wherever they lie. The app may read these, no others. */
export function scanStorage(
  extensions: readonly string[],
  leastSize: number,
  signal?: AbortSignal,
): Promise<ScannedBook[]> {
  return callHost("folders/scan", { extensions, leastSize }, { signal });
}
