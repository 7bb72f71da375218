// What the contract cases and the soak need of a drive's server, real or small.

import { chmodSync, existsSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import type { CloudToken } from "../../src/kit/drives/driveClient";
import type { Faulty } from "./frame";

/** A look behind the client's back. Paths lie below the base folder, as "book/1.epub". */
export interface DriveContent {
  read(path: string): Promise<Buffer | undefined>;
  /** Makes missing folders. */
  write(path: string, bytes: Buffer): Promise<void>;
}

export interface DriveServer extends DriveContent {
  /** A credential that works; the drive is empty, without even the base folder where the client can make that. */
  record: CloudToken;
  /** One with a wrong password or token. */
  refusedRecord: CloudToken;
  /** Leads the service's public addresses here. */
  reroute?: (url: string) => string;
  faults: Pick<Faulty, "fault" | "requests">;
  stop(): Promise<void>;
}

/** Every address goes to this server, with its path and query. */
export const rerouteTo = (origin: string) => (url: string) => url.replace(/^https?:\/\/[^/]+/, origin);

/** For a small server that keeps its files by their paths. */
export function contentOfMap(stored: Map<string, Buffer>, prefix = ""): DriveContent {
  return {
    read: async (path) => stored.get(prefix + path),
    write: async (path, bytes) => void stored.set(prefix + path, bytes),
  };
}

/** For a server that keeps its files in a folder, perhaps as another user. */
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

/** With its missing parents, and so that every user may write there. */
export function makeOpenFolder(folder: string): void {
  if (existsSync(folder)) return;
  makeOpenFolder(dirname(folder));
  mkdirSync(folder);
  chmodSync(folder, 0o777);
}
