// The local HTTP server that the app's web views load from. It serves one folder, to this device only.

import { callHost } from "./host";

export interface LocalServerOptions {
  /** Address of the folder that it serves. */
  root: string;
  /** Another port is taken when this one is in use. */
  port: number;
}

export class LocalServer {
  constructor(private readonly options: LocalServerOptions) {}

  /** Starts it and answers its address, which holds a secret, without a trailing slash. */
  start(): Promise<string> {
    return callHost("server/start", this.options);
  }

  stop(): Promise<void> {
    return callHost("server/stop", {});
  }
}
