// What each protocol of a file server has to offer.

import type { RemoteEntry, RemoteLogin, RemoteTrouble } from "../../src/device/host/hostProtocol";

/** Takes the bytes so far; each call is also a sign of life. */
export type Progress = (bytes: number) => void;

/** One operation at a time. Paths begin with "/"; `file` is a path of this computer. */
export interface Connection {
  open(): Promise<void>;
  /** "missing" only when the server said that the folder is not there. */
  list(path: string): Promise<RemoteEntry[]>;
  makeFolder(path: string): Promise<void>;
  remove(path: string): Promise<void>;
  /** Takes the place of a file of that name, where the server can do that. */
  rename(path: string, to: string): Promise<void>;
  upload(file: string, path: string, progress: Progress): Promise<void>;
  download(path: string, file: string, progress: Progress): Promise<void>;
  /** At any time, also while it opens. */
  close(): void;
}

/** Whether this is the key that the server showed when it was first met. */
export type KeyCheck = (fingerprint: string) => boolean;

export type ConnectionClass = new (login: RemoteLogin, isKnownKey: KeyCheck) => Connection;

export class RemoteFailure extends Error {
  constructor(
    readonly trouble: RemoteTrouble,
    message: string,
  ) {
    super(message);
  }
}

/** A file of this computer failed: the libraries hand such errors on among those of their sockets. */
export const isLocalError = (error: Error): boolean =>
  "code" in error && /^E(NOENT|NOSPC|DQUOT)$/.test(`${error.code}`);
