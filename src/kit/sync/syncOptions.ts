// The kinds of drives that the library can sync with, in the order of the menus.

import type { TextKey } from "@/locales/textKey";
import { isReachable } from "../drives/driveKinds";

export interface SyncOption {
  label: TextKey;
  value: string;
  /** The app can access only its own folder there, so books cannot be imported from the drive. */
  scoped: boolean;
}

const option = (label: TextKey, value: string, scoped = false): SyncOption => ({ label, value, scoped });

const options: readonly SyncOption[] = [
  option("WebDAV", "webdav"),
  option("S3 Compatible", "s3compatible"),
  option("Docker", "docker", true),
  option("Google Drive", "google", true),
  option("Dropbox", "dropbox", true),
  option("iCloud", "icloud", true),
  option("Dubox", "dubox"),
  option("OneDrive", "microsoft", true),
  option("Box", "boxnet"),
  option("MEGA", "mega"),
  option("Aliyun Drive", "adrive"),
  option("115 Yun", "yiyiwu"),
  option("Yandex Disk", "yandex"),
  option("FTP", "ftp"),
  option("SFTP", "sftp"),
  option("SMB", "smb"),
  option("pCloud", "pcloud", true),
  option("OneDrive (full access)", "microsoft_exp"),
];

/** The kinds of drives that this device can reach. */
export const SyncOptions = options.filter(({ value }) => isReachable(value));

export const labelOfSource = (type: string): TextKey | undefined =>
  options.find(({ value }) => value === type)?.label;

/** The intervals of the automatic sync in minutes. `tts` is the number that the label's text inserts. */
export const ScheduledSyncOptions: readonly { label: TextKey; value: string; tts?: number }[] = [
  { label: "Disabled", value: "" },
  ...[1, 5, 10, 15, 30].map((tts) => ({ label: "Minute duration" as const, value: String(tts), tts })),
  ...[1, 2, 6, 12, 24].map((tts) => ({ label: "Hour duration" as const, value: String(tts * 60), tts })),
];
