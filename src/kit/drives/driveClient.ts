// The interface that each drive's client implements. A client only speaks its drive's protocol: each operation is one
// attempt, and rejects when it fails. The queue, retries, the log and downloads to temporary files are the same for
// every drive and belong to the facade (`syncUtil.ts`).

import { DeviceError } from "@/device/deviceError";
import type { TextKey } from "@/locales/textKey";
import type { DriveHttp } from "./driveHttp";

/** A data source's decrypted credential: a form's values, or the tokens of a sign-in. */
export type CloudToken = Readonly<Record<string, string | number | boolean | undefined>>;

export interface DriveFileInfo {
  name: string;
  /** Bytes; 0 when the drive does not say. */
  size: number;
  type: "file" | "folder";
  /** In the drive's own format; may be empty. */
  modified: string;
}

/** The temporary file that a download goes to. The facade renames it when the client has succeeded. */
export interface DownloadTarget {
  /** Nothing is there at the start of an attempt. */
  path: string;
  /** Takes the number of bytes received so far. */
  onProgress: (bytes: number) => void;
}

/** Remote paths are relative to the client's base folder and separated by "/"; the empty path is that folder. */
export interface DriveClient {
  /** Empty only when the drive said that the folder is empty or not there. */
  listFileInfos(folder: string): Promise<DriveFileInfo[]>;
  /** Creates missing folders, and replaces a file of that name. `from` is the local file's address. */
  uploadFile(from: string, remotePath: string): Promise<void>;
  /** Rejects when the file does not exist. */
  downloadFile(remotePath: string, target: DownloadTarget): Promise<void>;
  deleteFile(remotePath: string): Promise<void>;
  /** Called when a sync or another batch begins: what the client has cached may be out of date. */
  startRun?(): void;
  /** Closes open connections; the next operation connects again. */
  closeClients?(): Promise<void>;
  getAuthUrl?(redirectUri: string): string;
}

/** What a client is built from. */
export interface DriveSetup {
  record: CloudToken;
  /** For clients that speak HTTP. */
  http: DriveHttp;
  /** Multiplies every time limit; 1 in the app. */
  patience: number;
  /** Multiplies a client's own pauses between attempts; 1 when absent. */
  pace?: number;
}

/** The kinds of failures that the user is advised on. "unavailable": this device cannot use such a drive. */
export type DriveTrouble = "refused" | "unreachable" | "full" | "busy" | "missing" | "unavailable" | "other";

export class DriveError extends Error {
  constructor(
    readonly trouble: DriveTrouble,
    message: string,
    /** Helps the user more than the general text for this trouble. */
    readonly advice?: TextKey,
  ) {
    super(message);
    this.name = "DriveError";
  }
}

export const TOO_MUCH =
  "What {{name}} sends is too large to be read. Please check the address, and the files there.";

export function asDriveError(error: unknown): DriveError {
  if (error instanceof DriveError) return error;
  if (error instanceof DeviceError && error.code === "tooLarge")
    return new DriveError("other", error.message, TOO_MUCH);
  const isSilent = error instanceof DeviceError && (error.code === "unreachable" || error.code === "timeout");
  return new DriveError(
    isSilent ? "unreachable" : "other",
    error instanceof Error ? error.message : String(error),
  );
}

export const DEFAULT_BASE_FOLDER = "VeldoReader";

/** A credential's field as text; empty when it has none. */
export const fieldOf = (record: CloudToken, name: string): string => String(record[name] ?? "");

/** The folder on the drive that holds the sync's files. An empty `baseFolder` browses the whole drive. */
export function baseFolderOf(record: CloudToken): string {
  const baseFolder = String(record.baseFolder ?? DEFAULT_BASE_FOLDER);
  return baseFolder === DEFAULT_BASE_FOLDER ? fieldOf(record, "dir") || baseFolder : baseFolder;
}

/** The names in some paths, without the empty ones from doubled or outer slashes. */
export const segmentsOf = (...paths: string[]): string[] =>
  paths.flatMap((path) => path.split("/")).filter(Boolean);

/** Whether a name can be one segment of a path, here and on any drive. */
export const isPlainName = (name: string): boolean => !/^\.{0,2}$|[/\\\p{Cc}]/u.test(name);
