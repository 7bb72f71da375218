// `SyncUtil` is the facade of one drive: the app uses every kind of drive through it. A file is addressed by its folder
// ("book", "config", "cover", "font") and its name, which are the same on the drive and on the device. Transfers and
// deletions answer whether they succeeded. A listing rejects with a `DriveError` when it fails, so that a failure is
// never taken for an empty drive.

import { tooLarge } from "@/device/largest";
import { documentDirectory, files } from "@/device/storage/files";
import { driveFolders } from "../sync/driveFolders";
import { rememberSecretsOf } from "../util/maskSecrets";
import { downloadAside } from "./downloadAside";
import {
  asDriveError,
  type CloudToken,
  type DriveClient,
  DriveError,
  type DriveFileInfo,
  isPlainName,
  segmentsOf,
} from "./driveClient";
import { DriveHttp } from "./driveHttp";
import { type DriveKind, driveKinds, isDriveType } from "./driveKinds";
import { type QueueStats, retryOperation, TaskQueue } from "./taskQueue";

export interface DriveOptions extends TestOptions {
  /** Reads the credential again, for runs that last longer than their first token; null when it cannot be read. */
  renewed?: () => Promise<CloudToken | null>;
}

/** For tests and measurements. */
interface TestOptions {
  /** The folder on the device that holds "book", "config", "cover" and "font". */
  localFolder?: string;
  /** Multiplies the pauses between attempts. */
  pace?: number;
  /** Multiplies the time limits. */
  patience?: number;
  reroute?: (url: string) => string;
  /** Replaces the client that belongs to the kind. */
  client?: DriveClient;
}

/** For the empty type and unknown ones. */
const noKind: DriveKind = { size: 1, retries: 0, queued: "nothing" };

/** One drive: its client, its queue and its counters. */
export class SyncUtil {
  /** Empty when there is no drive: transfers then answer false, and listings reject. */
  readonly type: string;
  /** The error of the last operation that failed. */
  lastFailure: DriveError | null = null;
  private readonly kind: DriveKind;
  private readonly taskQueue: TaskQueue;
  private remote: DriveClient | undefined;
  private batches = 0;
  private isGivenUp = false;

  constructor(
    type: string,
    private record: CloudToken,
    private readonly options: DriveOptions = {},
  ) {
    this.type = isDriveType(type) ? type : "";
    this.kind = isDriveType(type) ? driveKinds[type] : noKind;
    this.taskQueue = new TaskQueue(this.kind.size);
    this.remote = options.client;
    rememberSecretsOf(record);
  }

  async listFileInfos(folder: string): Promise<DriveFileInfo[]> {
    const list = () => this.list(folder);
    try {
      const entries = await (this.kind.queued === "everything" ? this.inQueue(list) : list());
      if (entries) return entries;
      throw this.lastFailure ?? new DriveError("other", "The listing was given up");
    } catch (error) {
      throw this.report("Error listing files:", error);
    }
  }

  async listFiles(folder: string): Promise<string[]> {
    return (await this.listFileInfos(folder)).map(({ name }) => name);
  }

  /** The first listed name that contains this text. */
  async isExist(name: string, folder: string): Promise<string | undefined> {
    return (await this.listFiles(folder)).find((listed) => listed.includes(name));
  }

  /** An empty file is not sent. */
  async uploadFile(localName: string, remoteName: string, folder: string): Promise<boolean> {
    return this.withRetries("Error uploading file:", async (client) => {
      const from = this.localPath(folder, localName);
      const { exists, size } = await files.info(from);
      if (!exists) throw new DriveError("other", `File does not exist: ${folder}/${localName}`);
      if (size > 0) await client.uploadFile(from, remotePath(folder, remoteName));
    });
  }

  /** For a file that is known to exist here. If it is no longer wanted when its turn comes, that is no failure. */
  async uploadListed(name: string, folder: string, isWanted: () => Promise<boolean>): Promise<boolean> {
    return this.withRetries("Error uploading file:", async (client) => {
      if (!(await isWanted())) return;
      try {
        await client.uploadFile(this.localPath(folder, name), remotePath(folder, name));
      } catch (error) {
        if (await isWanted()) throw error;
      }
    });
  }

  /**
   * Downloads only what the drive lists, and nothing smaller than `leastSize`: that is an incomplete upload. Covers are
   * not looked up, since their names come from a listing.
   */
  async downloadFile(remoteName: string, localName: string, folder: string, leastSize = 0): Promise<boolean> {
    const size = folder === "cover" ? 0 : await this.listedSize(remoteName, folder);
    if (size === undefined || (size > 0 && size < leastSize)) return false;
    return this.downloadListed({ name: remoteName, size }, localName, folder);
  }

  /** For callers that already have the folder's listing. */
  async downloadListed(file: ListedFile, localName: string, folder: string): Promise<boolean> {
    return isPlainName(localName) && this.downloadTo(file, folder, this.localPath(folder, localName));
  }

  /** From any folder of the drive to any address on the device. */
  downloadTo(file: ListedFile, folder: string, to: string): Promise<boolean> {
    const { most = Number.POSITIVE_INFINITY } = file;
    const checkSize = (size: number) => {
      if (size > most) throw tooLarge(file.name);
    };
    const onProgress = (bytes: number) => {
      this.taskQueue.downloadedSize = bytes;
      checkSize(bytes);
    };
    // Another device may have replaced the file since it was listed.
    const isWhole = async (size: number) => {
      checkSize(size);
      return (
        file.size === 0 ||
        file.size === size ||
        (await this.list(folder)).some((now) => now.name === file.name && now.size === size)
      );
    };
    const log = "Error downloading file:";
    if (file.size > most) {
      this.report(log, tooLarge(file.name));
      return Promise.resolve(false);
    }
    return this.withRetries(log, (client) => {
      onProgress(0);
      const fetch = (path: string) =>
        client.downloadFile(remotePath(folder, file.name), { path, onProgress });
      return downloadAside(to, fetch, isWhole);
    });
  }

  async downloadAllFiles(): Promise<void> {
    for (const folder of driveFolders) {
      for (const file of await this.listFileInfos(folder)) {
        if (file.type === "file") await this.downloadListed(file, file.name, folder);
      }
    }
  }

  /** One attempt; a failure does not stop the batch. A file that is already gone is no failure. */
  deleteListed(name: string, folder: string): Promise<boolean> {
    return this.attempt("Error deleting file:", async (client) => {
      await client.deleteFile(remotePath(folder, name)).catch((error) => {
        if (asDriveError(error).trouble !== "missing") throw error;
      });
    });
  }

  /** False also when the drive does not list the file. */
  async deleteFile(name: string, folder: string): Promise<boolean> {
    if ((await this.listedSize(name, folder)) === undefined) return false;
    const remove = async (client: DriveClient) => client.deleteFile(remotePath(folder, name));
    const log = "Error deleting file:";
    return this.kind.queued === "nothing" ? this.attempt(log, remove) : this.withRetries(log, remove);
  }

  /**
   * Runs a sync or another batch of transfers: the counters start at 0, and after a transfer has failed for good, the
   * rest of the batch is skipped.
   */
  async runBatch<Result>(work: () => Promise<Result>): Promise<Result> {
    if (this.batches === 0) this.resetCounters();
    this.batches += 1;
    try {
      this.remote?.startRun?.();
      return await work();
    } finally {
      this.batches -= 1;
      this.openLatch();
    }
  }

  async closeClients(): Promise<void> {
    await this.remote?.closeClients?.().catch((error) => console.error("Error closing the drive:", error));
  }

  /** Permanently: the credential must not be used any more, not even by a sync that is running. */
  async giveUp(): Promise<void> {
    this.isGivenUp = true;
    this.clearQueue();
    await this.closeClients();
  }

  async getAuthUrl(redirectUri: string): Promise<string> {
    return (this.type && (await this.client()).getAuthUrl?.(redirectUri)) || "";
  }

  getStats(): QueueStats {
    return this.taskQueue.getStats();
  }

  getDownloadedSize(): number {
    return this.taskQueue.downloadedSize;
  }

  clearQueue(): void {
    this.taskQueue.clearQueue();
  }

  resetCounters(): void {
    this.taskQueue.resetCounters();
    this.lastFailure = null;
  }

  private async client(): Promise<DriveClient> {
    const renewed = await this.options.renewed?.();
    if (renewed && renewed.access_token !== this.record.access_token) {
      rememberSecretsOf(renewed);
      this.record = renewed;
      this.remote = undefined;
    }
    if (this.isGivenUp) throw new DriveError("other", "The data source was removed");
    if (this.remote) return this.remote;
    const Client = await this.kind.load?.();
    if (!Client) throw new DriveError("unavailable", "There is no client for this data source");
    const { patience = 1, pace, reroute } = this.options;
    const record = this.type.endsWith("_exp") ? { ...this.record, isExp: true } : this.record;
    this.remote ??= new Client({ record, patience, pace, http: new DriveHttp(patience, reroute, pace) });
    return this.remote;
  }

  /** The drive's names become paths on this device, so unsafe ones are left out. */
  private async list(folder: string): Promise<DriveFileInfo[]> {
    const entries = await (await this.client()).listFileInfos(remotePath(folder));
    return entries.filter(({ name }) => isPlainName(name));
  }

  /** Undefined when no listed name occurs in this one, or the listing failed; 0 when the size is not known. */
  private async listedSize(name: string, folder: string): Promise<number | undefined> {
    const entries = await this.listFileInfos(folder).catch(() => []);
    if (!entries.some((entry) => name.includes(entry.name))) return undefined;
    return entries.find((entry) => entry.name === name)?.size ?? 0;
  }

  private async withRetries(log: string, operation: Operation): Promise<boolean> {
    const { taskQueue, kind, options } = this;
    const attempt = () => this.attempt(log, operation);
    return (
      (await this.inQueue(() => retryOperation(taskQueue, kind.retries, attempt, options.pace))) ?? false
    );
  }

  private async attempt(log: string, operation: Operation): Promise<boolean> {
    try {
      await operation(await this.client());
      return true;
    } catch (error) {
      this.report(log, error);
      return false;
    }
  }

  private inQueue<Result>(task: () => Promise<Result>): Promise<Result | undefined> {
    return this.taskQueue.addTask(task).finally(() => this.openLatch());
  }

  /** Outside a batch, a failure skips only the transfers that were already waiting. */
  private openLatch(): void {
    if (this.batches === 0 && this.getStats().pending === 0) this.taskQueue.hasFailedTasks = false;
  }

  private report(log: string, error: unknown): DriveError {
    this.lastFailure = asDriveError(error);
    if (this.type) console.error(log, this.lastFailure);
    return this.lastFailure;
  }

  private localPath(folder: string, name: string): string {
    return files.join(this.options.localFolder ?? documentDirectory, folder, name);
  }
}

export interface ListedFile extends Pick<DriveFileInfo, "name" | "size"> {
  /** The download is given up after this many bytes. */
  most?: number;
}

type Operation = (client: DriveClient) => Promise<void>;

/** Throws for names that would leave the folder or break a protocol's command line. */
function remotePath(folder: string, ...name: [] | [string]): string {
  const names = [...segmentsOf(folder), ...name];
  if (!names.every(isPlainName)) throw new DriveError("other", `Not a path: ${JSON.stringify(names)}`);
  return names.join("/");
}
