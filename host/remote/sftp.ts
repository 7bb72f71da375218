// SFTP with a password, through ssh2.

import { stat } from "node:fs/promises";
import { posix } from "node:path";
import { Client, type FileEntryWithStats, type SFTPWrapper, type Stats } from "ssh2";
import type { RemoteEntry, RemoteLogin } from "../../src/device/host/hostProtocol";
import { type Connection, isLocalError, type KeyCheck, type Progress, RemoteFailure } from "./connection";

const NO_SUCH_FILE = 2;
const FAILURE = 4;
/** Concurrent requests, so that a transfer does not wait for one round trip per chunk. */
const pace = { concurrency: 32, chunkSize: 128 * 1024 };

type Done<Result> = (error?: Error | null, result?: Result) => void;

/**
 * One instance serves one connection. Once `ending` is set, each later request fails with it, so a
 * new connection needs a new instance.
 */
export class SftpConnection implements Connection {
  private readonly client = new Client();
  private sftp: SFTPWrapper | undefined;
  private ending: RemoteFailure | undefined;
  /**
   * Rejects the latest wait. Only one is held, so requests must follow each other; RemoteServers
   * sees to that with its queue.
   */
  private interrupt: (failure: RemoteFailure) => void = () => {};

  constructor(
    private readonly login: RemoteLogin,
    private readonly isKnownKey: KeyCheck,
  ) {}

  async open(): Promise<void> {
    const { client } = this;
    const { host, port, username, password } = this.login;
    // Returning false makes ssh2 break off the handshake, which also raises an error event. `end`
    // is called first, so that "changedKey" stays the reported cause.
    const hostVerifier = (fingerprint: string) => {
      try {
        if (this.isKnownKey(fingerprint)) return true;
        this.end(new RemoteFailure("changedKey", "The server's host key has changed"));
      } catch (error) {
        this.end(new RemoteFailure("other", `The host key could not be kept: ${error}`));
      }
      return false;
    };
    client.on("error", ({ level, message }) => {
      this.end(new RemoteFailure(level === "client-authentication" ? "refused" : "unreachable", message));
    });
    client.on("close", () => this.end());
    // Some servers ask for the password only in this way.
    client.on("keyboard-interactive", (_name, _text, _language, prompts, answer) => {
      // The server expects one answer for each prompt.
      answer(prompts.map(() => password));
    });
    this.sftp = await this.wait<SFTPWrapper>((done) => {
      client.on("ready", () => client.setNoDelay(true).sftp(done));
      // With `hostHash` the verifier gets a digest as text instead of the raw key. A
      // `readyTimeout` of 0 turns off ssh2's own limit, so the time allowed is the one
      // RemoteServers sets.
      const checks = { hostHash: "sha256", hostVerifier, readyTimeout: 0 };
      client.connect({ host, port, username, password, tryKeyboard: true, ...checks });
    });
    // The SFTP channel can end while the client is still connected, so it is watched separately.
    this.sftp?.on("error", () => this.end()).on("close", () => this.end());
  }

  async list(path: string): Promise<RemoteEntry[]> {
    const entries: RemoteEntry[] = [];
    const found = await this.ask<FileEntryWithStats[]>((sftp, done) => sftp.readdir(path, done));
    for (const { filename: name, attrs } of found ?? []) {
      // `readdir` describes the link itself, so its target is asked for size and type. If that
      // fails, the link's own facts are used and it is listed as a file.
      const target = attrs.isSymbolicLink()
        ? await this.ask<Stats>((sftp, done) => sftp.stat(posix.join(path, name), done)).catch(() => attrs)
        : attrs;
      const type = target?.isDirectory() ? "folder" : "file";
      // The protocol counts seconds, Date milliseconds: 86400 becomes 1970-01-02T00:00:00.000Z. A
      // time of 0 or none gives an empty text.
      const modified = attrs.mtime ? new Date(attrs.mtime * 1000).toISOString() : "";
      entries.push({ name, size: target?.size ?? 0, type, modified });
    }
    return entries;
  }

  async makeFolder(path: string): Promise<void> {
    await this.ask((sftp, done) => sftp.mkdir(path, done));
  }

  async remove(path: string): Promise<void> {
    await this.ask((sftp, done) => sftp.unlink(path, done));
  }

  async rename(path: string, to: string): Promise<void> {
    await this.ask((sftp, done) => {
      try {
        // ssh2 throws at once if the extension is missing, before `done` is used, so the fallback
        // can pass the same callback.
        sftp.ext_openssh_rename(path, to, done);
      } catch {
        // The server lacks the extension. The protocol's own rename replaces nothing.
        sftp.rename(path, to, done);
      }
    });
  }

  async upload(file: string, path: string, step: Progress): Promise<void> {
    try {
      await this.ask((sftp, done) => sftp.fastPut(file, path, { ...pace, step }, done));
    } catch (error) {
      // SFTP has no status code for a full disk.
      const isVague = error instanceof RemoteFailure && error.cause === FAILURE;
      // The general failure is reported as a full disk only if the file is larger than the free
      // space: 5 MB to send with 1 MB free. Where the space is unknown, infinity keeps the
      // original error.
      if (isVague && (await this.room(posix.dirname(path))) < (await stat(file)).size) {
        throw new RemoteFailure("full", "The server's disk is full");
      }
      throw error;
    }
  }

  async download(path: string, file: string, step: Progress): Promise<void> {
    await this.ask((sftp, done) => sftp.fastGet(path, file, { ...pace, step }, done));
  }

  close(): void {
    // `end` alone would wait for the server; `destroy` drops the socket at once, even if the
    // server is silent.
    this.client.end().destroy();
  }

  /** Free space in bytes; infinite if the server does not report it. */
  private async room(path: string): Promise<number> {
    type Disk = { f_bavail: number; f_frsize: number };
    // A missing extension throws inside the promise's executor, which becomes a rejection and is
    // caught here too.
    const disk = await this.ask<Disk>((sftp, done) => sftp.ext_openssh_statvfs(path, done)).catch(() => {});
    // Free blocks times the block size: 1000 blocks of 4096 bytes are 4096000 bytes.
    return disk ? Number(disk.f_bavail) * Number(disk.f_frsize) : Number.POSITIVE_INFINITY;
  }

  private ask<Result>(start: (sftp: SFTPWrapper, done: Done<Result>) => void) {
    // Without a channel, `end` rejects this very request, because `wait` has already set
    // `interrupt`.
    return this.wait<Result>((done) => (this.sftp ? start(this.sftp, done) : this.end()));
  }

  /** The library leaves some requests unanswered when the connection ends. */
  private wait<Result>(start: (done: Done<Result>) => void): Promise<Result | undefined> {
    return new Promise((resolve, reject) => {
      if (this.ending) return reject(this.ending);
      // Set before the request starts, so that an ending during the start reaches it.
      this.interrupt = reject;
      start((error, result) => (error ? reject(failureOf(error)) : resolve(result)));
    });
  }

  private end(failure = new RemoteFailure("unreachable", "The connection ended")): void {
    // The first cause wins: a "close" that follows an "error" does not replace its message.
    this.ending ??= failure;
    this.interrupt(this.ending);
  }
}

function failureOf(error: Error): Error {
  if (isLocalError(error)) return error;
  const status = "code" in error ? error.code : undefined;
  // A number is the server's SFTP status. Anything else, such as the text "ECONNRESET", counts as
  // a lost connection, which RemoteServers may answer with a second attempt.
  if (typeof status !== "number") return new RemoteFailure("unreachable", error.message);
  const failure = new RemoteFailure(status === NO_SUCH_FILE ? "missing" : "other", error.message);
  // Keeps the status for `upload`, which tells the general failure by it.
  return Object.assign(failure, { cause: status });
}
