// The interface of the drive servers, real or fake, for the contract tests and the sync soak test.

import { chmodSync, existsSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import type { CloudToken } from "../../src/kit/drives/driveClient";
import type { Faulty } from "./frame";

/**
 * Direct access to the drive's files, bypassing the client. Paths are relative to the base folder, such as
 * "book/1.epub".
 */
export interface DriveContent {
  read(path: string): Promise<Buffer | undefined>;
  /** Writes a file, with missing parent folders. */
  write(path: string, bytes: Buffer): Promise<void>;
}

export interface DriveServer extends DriveContent {
  /** Valid credentials. The drive is empty; even the base folder is missing if the client can create it. */
  record: CloudToken;
  /** Credentials with a wrong password or token. */
  refusedRecord: CloudToken;
  /** Maps the service's public URLs to this server. */
  reroute?: (url: string) => string;
  faults: Pick<Faulty, "fault" | "requests">;
  stop(): Promise<void>;
}

/** Replaces the origin of a URL by this server's; path and query stay. */
export const rerouteTo = (origin: string) => (url: string) => url.replace(/^https?:\/\/[^/]+/, origin);

/** For fake servers that keep their files in a map by path. */
export function contentOfMap(stored: Map<string, Buffer>, prefix = ""): DriveContent {
  return {
    read: async (path) => stored.get(prefix + path),
    write: async (path, bytes) => void stored.set(prefix + path, bytes),
  };
}

/** For servers that keep their files in a folder, possibly owned by another user. */
export function contentOfFolder(folder: string): DriveContent {
  return {
    read: async (path) => (existsSync(join(folder, path)) ? readFileSync(join(folder, path)) : undefined),
    write: async (path, bytes) => {
      makeOpenFolder(dirname(join(folder, path)));
      writeFileSync(join(folder, path), bytes);
      chmodSync(join(folder, path), 0o666);
    },
  };
}

/** Creates a folder with its missing parents, writable for all users. */
export function makeOpenFolder(folder: string): void {
  if (existsSync(folder)) return;
  makeOpenFolder(dirname(folder));
  mkdirSync(folder);
  chmodSync(folder, 0o777);
}
