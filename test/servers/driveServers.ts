// The server for each kind of drive, used by the contract tests and the sync soak test.

import type { DebianNeed } from "../../scripts/debianPackages.mjs";
import type { DriveType } from "../../src/kit/drives/driveKinds";
import type { DriveServer } from "./driveServer";

export interface DriveServerKind {
  start: () => Promise<DriveServer>;
  /** The Debian program that the server needs. If it is missing, the drive's tests are skipped. */
  needs?: DebianNeed;
}

export const driveServers: Partial<Record<DriveType, DriveServerKind>> = {
  // Self-hosted servers, accessed over HTTP
  webdav: { start: async () => (await import("./apache")).startApache(), needs: "apache" },
  s3compatible: { start: async () => (await import("./s3rver")).startS3rver() },
  docker: { start: async () => (await import("./docker")).startDocker() },

  // Accessed through the device layer
  sftp: { start: async () => (await import("./fileServers")).startOpenSsh(), needs: "openssh" },
  ftp: { start: async () => (await import("./fileServers")).startVsftpd(), needs: "vsftpd" },
  smb: { start: async () => (await import("./fileServers")).startSamba(), needs: "samba" },
  icloud: { start: async () => (await import("./icloud")).startICloud() },

  // Cloud services with OAuth sign-in
  dropbox: { start: async () => (await import("./clouds/dropbox")).startDropbox() },
  microsoft: { start: async () => (await import("./clouds/oneDrive")).startOneDrive(false) },
  microsoft_exp: { start: async () => (await import("./clouds/oneDrive")).startOneDrive(true) },
  google: { start: async () => (await import("./clouds/googleDrive")).startGoogleDrive() },
  google_exp: { start: async () => (await import("./clouds/googleDrive")).startGoogleDrive() },
  boxnet: { start: async () => (await import("./clouds/box")).startBox() },
  pcloud: { start: async () => (await import("./clouds/pCloud")).startPCloud() },
  yandex: { start: async () => (await import("./clouds/yandexDisk")).startYandexDisk() },

  // Chinese cloud services with OAuth sign-in
  adrive: { start: async () => (await import("./clouds/aliyunDrive")).startAliyunDrive() },
  dubox: { start: async () => (await import("./clouds/dubox")).startDubox() },
  yiyiwu: { start: async () => (await import("./clouds/yiyiwu")).startYiyiwu() },

  // Encrypted on the client
  mega: { start: async () => (await import("./clouds/mega")).startMega() },
};
