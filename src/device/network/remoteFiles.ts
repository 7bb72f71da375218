// File servers that speak SFTP, FTP or SMB.

import { callHost, callHostRaw } from "../host/host";
import { followProgress } from "../host/hostProgress";
import type { RemoteLogin, RemoteOrder, RemoteReply } from "../host/hostProtocol";

export type { RemoteLogin, RemoteOrder, RemoteReply };

/** One connection, shared with nobody. It is made when it is needed, and made again when the server has dropped it. */
export interface RemoteFiles {
  run: (order: RemoteOrder, onProgress?: (bytes: number) => void) => Promise<RemoteReply>;
  /** What is under way fails. */
  close: () => Promise<void>;
}

/** Without them the drives that need them are not offered. */
export const hasRemoteFiles: boolean = true;

/** `patience` is the factor of the time limits. */
export function remoteFiles(login: RemoteLogin, patience: number): RemoteFiles {
  const id = crypto.randomUUID();
  return {
    async run(order, onProgress) {
      const data = { id, patience, ...login, ...order };
      const reply = await callHostRaw("remote/run", data, { isOnce: order.verb !== "list" });
      return followProgress(reply, ({ done }) => onProgress?.(done));
    },
    close: () => callHost("remote/close", { id }),
  };
}

/** The next key that each SSH server shows is taken for its own. */
export const forgetHostKeys = (): Promise<void> => callHost("remote/forgetHostKeys", {});
