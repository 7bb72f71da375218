// The folder "Documents" of the app's iCloud container. The system carries its files to the cloud and back.

import { DeviceError } from "@/device/deviceError";
import { cloudContainer } from "@/device/network/cloudContainer";
import { files } from "@/device/storage/files";
import {
  type DownloadTarget,
  type DriveClient,
  DriveError,
  type DriveFileInfo,
  segmentsOf,
} from "../driveClient";

/** What some systems leave in the place of a file that is only in the cloud. That file is there all the same. */
const PLACEHOLDER = /^\.(.+)\.icloud$/;

export class ICloudUtil implements DriveClient {
  async listFileInfos(folder: string): Promise<DriveFileInfo[]> {
    const path = await addressOf(folder);
    await files.makeFolder(path);
    return (await files.list(path)).map(({ name, size, isFolder, modified }) => ({
      name: name.replace(PLACEHOLDER, "$1"),
      size: PLACEHOLDER.test(name) ? 0 : size,
      type: isFolder ? "folder" : "file",
      modified: String(modified),
    }));
  }

  /** A copy takes the old file's place only when it is whole. */
  async uploadFile(from: string, remotePath: string): Promise<void> {
    await files.copy(from, await addressOf(remotePath)).catch((error) => {
      throw error instanceof DeviceError && error.code === "full"
        ? new DriveError("full", error.message)
        : error;
    });
  }

  async downloadFile(remotePath: string, target: DownloadTarget): Promise<void> {
    const source = await addressOf(remotePath);
    const { exists, size } = await files.info(source);
    if (!exists) throw new DriveError("missing", `File does not exist in iCloud: ${remotePath}`);
    await files.copy(source, target.path);
    target.onProgress(size);
  }

  async deleteFile(remotePath: string): Promise<void> {
    const placeholder = remotePath.replace(/[^/]+$/, ".$&.icloud");
    await files.removeAll([await addressOf(remotePath), await addressOf(placeholder)]);
  }
}

async function addressOf(path: string): Promise<string> {
  const container = await cloudContainer();
  if (!container) throw new DriveError("unavailable", "iCloud is not available");
  return files.join(container, "Documents", ...segmentsOf(path));
}
