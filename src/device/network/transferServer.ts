// The server through which other devices of the network bring files.

import { callHostRaw } from "../host/host";

export interface TransferServerOptions {
  /** Address of the folder with the upload page. Files arrive in its folder `dav`, and cannot be read back. */
  root: string;
  /** Another port is taken when this one is in use. */
  port: number;
  /** What those who upload have to know. */
  code: string;
  extensions: readonly string[];
}

/** Answers its address in the network. It runs until `signal`; `onEnd` hears when it ends sooner. */
export async function startTransferServer(
  options: TransferServerOptions,
  signal: AbortSignal,
  onEnd: () => void,
): Promise<string> {
  const reply = await callHostRaw("server/transfers", options, { signal, isOnce: true });
  const ended = () => signal.aborted || onEnd();
  reply.text().then(ended, ended);
  return reply.headers.get("x-veldo-address") ?? "";
}
