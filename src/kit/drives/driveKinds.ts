// The kinds of drives, with the number of transfers and retries that suits each. A client's code is loaded on first
// use.

import { hasRemoteFiles } from "@/device/network/remoteFiles";
import type { DriveClient, DriveSetup } from "./driveClient";

export interface DriveKind {
  /** Transfers at once. */
  size: number;
  retries: number;
  /** Which operations wait in the queue with the transfers. */
  queued: "nothing" | "deletions" | "everything";
  /** Undefined on devices that cannot reach such drives. */
  load?: () => Promise<new (setup: DriveSetup) => DriveClient>;
}

const fileServer = (name: "SftpUtil" | "FtpUtil" | "SmbUtil"): DriveKind["load"] =>
  hasRemoteFiles ? async () => (await import("./clients/fileServer"))[name] : undefined;

const kind = (
  size: number,
  retries: number,
  queued: DriveKind["queued"],
  load?: DriveKind["load"],
): DriveKind => ({
  size,
  retries,
  queued,
  load,
});

export const driveKinds = {
  // Servers of the user's own, over HTTP.
  webdav: kind(5, 1, "nothing", async () => (await import("./clients/webdav")).WebdavUtil),
  s3compatible: kind(5, 0, "nothing", async () => (await import("./clients/s3")).S3CompatibleUtil),
  docker: kind(3, 1, "deletions", async () => (await import("./clients/docker")).DockerUtil),

  // Reached through the device.
  sftp: kind(1, 0, "everything", fileServer("SftpUtil")),
  ftp: kind(1, 0, "everything", fileServer("FtpUtil")),
  smb: kind(1, 0, "nothing", fileServer("SmbUtil")),
  icloud: kind(1, 0, "everything", async () => (await import("./clients/icloud")).ICloudUtil),

  // Services that the user signs in to. The kinds with "_exp" see the whole drive: their record has `isExp`.
  dropbox: kind(3, 3, "deletions", async () => (await import("./clients/dropbox")).DropboxUtil),
  microsoft: kind(3, 3, "deletions", async () => (await import("./clients/oneDrive")).OneDriveUtil),
  microsoft_exp: kind(3, 3, "deletions", async () => (await import("./clients/oneDrive")).OneDriveUtil),
  google: kind(3, 3, "deletions", async () => (await import("./clients/googleDrive")).GoogleDriveUtil),
  google_exp: kind(3, 3, "deletions", async () => (await import("./clients/googleDrive")).GoogleDriveUtil),
  boxnet: kind(3, 3, "deletions", async () => (await import("./clients/box")).BoxUtil),
  pcloud: kind(3, 3, "deletions", async () => (await import("./clients/pCloud")).PCloudUtil),
  yandex: kind(3, 3, "deletions", async () => (await import("./clients/yandexDisk")).YandexDiskUtil),

  // The same in China, where the services allow few requests.
  adrive: kind(1, 3, "deletions", async () => (await import("./clients/aliyunDrive")).AliyunDriveUtil),
  dubox: kind(3, 1, "deletions", async () => (await import("./clients/dubox")).DuboxUtil),
  yiyiwu: kind(1, 1, "deletions", async () => (await import("./clients/yiyiwu")).YiyiwuUtil),

  // Encrypts on the device.
  mega: kind(3, 2, "deletions", async () => (await import("./clients/mega")).MegaUtil),
} satisfies Record<string, DriveKind>;

export type DriveType = keyof typeof driveKinds;

export const isDriveType = (type: string): type is DriveType => Object.hasOwn(driveKinds, type);

export const isReachable = (type: string): boolean =>
  isDriveType(type) && driveKinds[type].load !== undefined;
