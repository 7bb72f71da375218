// File servers that speak SFTP, FTP or SMB.

import { callHost, callHostRaw } from "../host/host";
import { followProgress } from "../host/hostProgress";
import type { RemoteLogin, RemoteOrder, RemoteReply } from "../host/hostProtocol";

export type { RemoteLogin, RemoteOrder, RemoteReply };

/** One connection, shared with nobody. It is made when it is needed, and made again when the server has dropped it. */
export class RemoteFiles {
  private readonly id = crypto.randomUUID();

  /** `patience` is the factor of the time limits. */
  constructor(
    private readonly login: RemoteLogin,
    private readonly patience: number,
  ) {}

  async run(order: RemoteOrder, onProgress?: (bytes: number) => void): Promise<RemoteReply> {
    const { id, login, patience } = this;
    const data = { id, patience, ...login, ...order };
    const reply = await callHostRaw("remote/run", data, { isOnce: order.verb !== "list" });
    return followProgress(reply, ({ done }) => onProgress?.(done));
  }

  /** What is under way fails. */
  close(): Promise<void> {
    return callHost("remote/close", { id: this.id });
  }
}

/** The next key that each SSH server shows is taken for its own. */
export const forgetHostKeys = (): Promise<void> => callHost("remote/forgetHostKeys", {});
