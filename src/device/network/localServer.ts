// The local HTTP server that the app's web views load from. It serves one folder, to this device only.

import { callHost } from "../host/host";

export interface LocalServerOptions {
  /** Address of the folder that it serves. */
  root: string;
}

export class LocalServer {
  constructor(readonly options: LocalServerOptions) {}

  /** Starts it at a new port and answers its address, which holds a secret, without a trailing slash. */
  start(): Promise<string> {
    return callHost("server/start", this.options);
  }

  stop(): Promise<void> {
    return callHost("server/stop", {});
  }
}

export interface Lent {
  /** The running server's address. */
  server: string;
  url: string;
  /** A copy that had to be made, for the borrower to remove. */
  copy?: string;
}

/** Lets the server's pages read a file from outside its folder, without a copy. Rejects when there is no such file. */
export function lendFile(path: string): Promise<Lent> {
  return callHost("server/lend", { path });
}
