// The server that each kind of drive is tried against, by the contract cases and by the soak.

import type { DebianNeed } from "../../scripts/debianPackages.mjs";
import type { DriveType } from "../../src/kit/drives/driveKinds";
import type { DriveServer } from "./driveServer";

export interface DriveServerKind {
  start: () => Promise<DriveServer>;
  /** Without it the drive's tests are skipped. */
  needs?: DebianNeed;
}

export const driveServers: Partial<Record<DriveType, DriveServerKind>> = {
  // Servers of the user's own, over HTTP.
  webdav: { start: async () => (await import("./apache")).startApache(), needs: "apache" },
  s3compatible: { start: async () => (await import("./s3rver")).startS3rver() },
  docker: { start: async () => (await import("./docker")).startDocker() },

  // Reached through the device.
  sftp: { start: async () => (await import("./fileServers")).startOpenSsh(), needs: "openssh" },
  ftp: { start: async () => (await import("./fileServers")).startVsftpd(), needs: "vsftpd" },
  smb: { start: async () => (await import("./fileServers")).startSamba(), needs: "samba" },
  icloud: { start: async () => (await import("./icloud")).startICloud() },

  // Services that the user signs in to.
  dropbox: { start: async () => (await import("./clouds/dropbox")).startDropbox() },
  microsoft: { start: async () => (await import("./clouds/oneDrive")).startOneDrive(false) },
  microsoft_exp: { start: async () => (await import("./clouds/oneDrive")).startOneDrive(true) },
  google: { start: async () => (await import("./clouds/googleDrive")).startGoogleDrive() },
  google_exp: { start: async () => (await import("./clouds/googleDrive")).startGoogleDrive() },
  boxnet: { start: async () => (await import("./clouds/box")).startBox() },
  pcloud: { start: async () => (await import("./clouds/pCloud")).startPCloud() },
  yandex: { start: async () => (await import("./clouds/yandexDisk")).startYandexDisk() },

  // The same in China.
  adrive: { start: async () => (await import("./clouds/aliyunDrive")).startAliyunDrive() },
  dubox: { start: async () => (await import("./clouds/dubox")).startDubox() },
  yiyiwu: { start: async () => (await import("./clouds/yiyiwu")).startYiyiwu() },

  // Encrypts on the device.
  mega: { start: async () => (await import("./clouds/mega")).startMega() },
};
