// The contract of a drive's client. A client speaks its drive's protocol and nothing else: each operation is one
// attempt, which rejects when it did not happen. Queue, retries, log, and keeping a half download from its name are the
// facade's (`syncUtil.ts`), the same for every drive.

import { DeviceError } from "@/device/deviceError";
import type { DriveHttp } from "./driveHttp";

/** A data source's decrypted credential: a form's values, or the tokens of a sign-in. */
export type CloudToken = Readonly<Record<string, string | number | boolean | undefined>>;

export interface DriveFileInfo {
  name: string;
  /** Bytes; 0 when the drive does not say. */
  size: number;
  type: "file" | "folder";
  /** As the drive words it; may be empty. */
  modified: string;
}

/** Where a download goes: a temporary file, which gets its name when the client has ended without an error. */
export interface DownloadTarget {
  /** Nothing is there at the start of an attempt. */
  path: string;
  /** Takes the number of bytes that have come so far. */
  onProgress: (bytes: number) => void;
}

/** Remote paths lie below the client's base folder and have "/" between their names; the empty one is that folder. */
export interface DriveClient {
  /** Empty only when the drive said that the folder is empty or not there. */
  listFileInfos(folder: string): Promise<DriveFileInfo[]>;
  /** Makes missing folders, and takes the place of a file of that name. `from` is a file's address. */
  uploadFile(from: string, remotePath: string): Promise<void>;
  /** A file that is not there is a failure. */
  downloadFile(remotePath: string, target: DownloadTarget): Promise<void>;
  deleteFile(remotePath: string): Promise<void>;
  /** A sync or another batch begins: what the client remembers of the drive may be out of date. */
  startRun?(): void;
  /** Ends open connections; the next operation connects again. */
  closeClients?(): Promise<void>;
  getAuthUrl?(redirectUri: string): string;
}

/** What a client is built from. */
export interface DriveSetup {
  record: CloudToken;
  /** The way to the network for every client that speaks HTTP. */
  http: DriveHttp;
  /** The factor of every time limit; 1 in the app. */
  patience: number;
  /** The factor of a client's own waits between tries; 1 when absent. */
  pace?: number;
}

/** What the user can do something about. "unavailable": this device cannot speak to such a drive. */
export type DriveTrouble = "refused" | "unreachable" | "full" | "busy" | "missing" | "unavailable" | "other";

export class DriveError extends Error {
  constructor(
    readonly trouble: DriveTrouble,
    message: string,
    /** A text key that tells the user more than the trouble's own text. */
    readonly advice?: string,
  ) {
    super(message);
    this.name = "DriveError";
  }
}

export function asDriveError(error: unknown): DriveError {
  if (error instanceof DriveError) return error;
  const isSilent = error instanceof DeviceError && (error.code === "unreachable" || error.code === "timeout");
  return new DriveError(
    isSilent ? "unreachable" : "other",
    error instanceof Error ? error.message : String(error),
  );
}

export const DEFAULT_BASE_FOLDER = "VeldoReader";

/** A credential's field as text; empty when it has none. */
export const fieldOf = (record: CloudToken, name: string): string => String(record[name] ?? "");

/** The folder that the sync keeps its files in. Who browses the whole drive passes an empty `baseFolder`. */
export function baseFolderOf(record: CloudToken): string {
  const baseFolder = String(record.baseFolder ?? DEFAULT_BASE_FOLDER);
  return baseFolder === DEFAULT_BASE_FOLDER ? fieldOf(record, "dir") || baseFolder : baseFolder;
}

/** The names along some paths, without the empty ones that doubled and outer slashes make. */
export const segmentsOf = (...paths: string[]): string[] =>
  paths.flatMap((path) => path.split("/")).filter(Boolean);

/** Whether a name can be one segment of a path, here and on any drive. */
export const isPlainName = (name: string): boolean => !/^\.{0,2}$|[/\\\p{Cc}]/u.test(name);
