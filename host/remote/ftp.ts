// FTP in passive mode, through basic-ftp.

import { createReadStream, createWriteStream } from "node:fs";
import { stat } from "node:fs/promises";
import { posix } from "node:path";
import { Client, FTPError } from "basic-ftp";
import type { RemoteEntry, RemoteLogin, RemoteTrouble } from "../../src/device/host/hostProtocol";
import { type Connection, isLocalError, type Progress, RemoteFailure } from "./connection";

const troubles: Record<number, RemoteTrouble> = {
  421: "unreachable",
  425: "unreachable",
  426: "unreachable",
  452: "full",
  530: "refused",
  550: "missing",
  552: "full",
  553: "missing",
};
const highWaterMark = 1 << 20;

export class FtpConnection implements Connection {
  // Time limits are the caller's.
  private readonly client = new Client(0);

  constructor(private readonly login: RemoteLogin) {}

  async open(): Promise<void> {
    const { host, port, username: user, password } = this.login;
    await this.client.access({ host, port, user, password }).catch(fail);
  }

  async list(path: string): Promise<RemoteEntry[]> {
    // From inside: given a path, servers read it as a pattern, and list a missing folder as an empty one.
    try {
      await this.client.cd(path).catch(fail);
    } catch (error) {
      if (!(error instanceof RemoteFailure) || error.trouble !== "missing") throw error;
      // The same reply stands for a folder that is closed to this user.
      const isThere =
        path === "/" ||
        (await this.list(posix.dirname(path))).some(({ name }) => name === posix.basename(path));
      throw isThere ? new RemoteFailure("other", error.message) : error;
    }
    return (await this.client.list().catch(fail)).map((entry) => ({
      name: entry.name,
      size: entry.size || 0,
      type: entry.isDirectory ? "folder" : "file",
      modified: entry.modifiedAt?.toISOString() ?? entry.rawModifiedAt,
    }));
  }

  async makeFolder(path: string): Promise<void> {
    await this.client.send(`MKD ${path}`).catch(fail);
  }

  async remove(path: string): Promise<void> {
    await this.client.remove(path).catch(fail);
  }

  async rename(path: string, to: string): Promise<void> {
    await this.client.rename(path, to).catch(fail);
  }

  async upload(file: string, path: string, progress: Progress): Promise<void> {
    const source = createReadStream(file, { highWaterMark }).on("error", () => {});
    await this.transfer(progress, () => this.client.uploadFrom(source, path)).finally(() => source.destroy());
    await this.expectSize(path, (await stat(file)).size);
  }

  async download(path: string, file: string, progress: Progress): Promise<void> {
    const target = createWriteStream(file, { highWaterMark }).on("error", () => {});
    const closed = new Promise<void>((resolve) => target.once("close", resolve));
    try {
      await this.transfer(progress, () => this.client.downloadTo(target, path));
    } finally {
      target.end();
      await closed;
    }
    if (target.errored) throw target.errored;
    await this.expectSize(path, target.bytesWritten);
  }

  close(): void {
    this.client.close();
  }

  private async transfer(progress: Progress, start: () => Promise<unknown>): Promise<void> {
    let done = 0;
    // The library reports at fixed intervals, even without progress.
    this.client.trackProgress(({ bytes }) => {
      if (bytes > done) progress(bytes);
      done = bytes;
    });
    await start()
      .catch(fail)
      .finally(() => this.client.trackProgress());
  }

  /** A file ends where its connection does, so both sides may take a cut one for whole. Not every server tells sizes. */
  private async expectSize(path: string, size: number): Promise<void> {
    const told = await this.client
      .size(path)
      .catch((error) => (error instanceof FTPError ? size : fail(error)));
    if (told !== size) throw new RemoteFailure("unreachable", "The connection ended early");
  }
}

function fail(error: Error): never {
  if (isLocalError(error)) throw error;
  if (!(error instanceof FTPError)) throw new RemoteFailure("unreachable", error.message);
  // The second is how vsftpd says it.
  const isFull = /no space left|^451 Failure writing/i.test(error.message);
  throw new RemoteFailure(isFull ? "full" : (troubles[error.code] ?? "other"), error.message);
}
