// The folder "Documents" of the app's iCloud container. The system carries its files to the cloud and back.

import { DeviceError } from "@/device/deviceError";
import { cloudContainer } from "@/device/network/cloudContainer";
import {
  type DownloadTarget,
  type DriveClient,
  DriveError,
  type DriveFileInfo,
  segmentsOf,
} from "../driveClient";

/** The placeholder that some systems leave for a file that is only in the cloud. The file counts as present. */
const PLACEHOLDER = /^\.(.+)\.icloud$/;

export class ICloudUtil implements DriveClient {
  async listFileInfos(folder: string): Promise<DriveFileInfo[]> {
    const entries = await cloudContainer.list(await pathOf(folder));
    return entries.map(({ name, size, isFolder, modified }) => ({
      name: name.replace(PLACEHOLDER, "$1"),
      size: PLACEHOLDER.test(name) ? 0 : size,
      type: isFolder ? "folder" : "file",
      modified: String(modified),
    }));
  }

  async uploadFile(from: string, remotePath: string): Promise<void> {
    await cloudContainer.upload(from, await pathOf(remotePath)).catch((error) => {
      throw error instanceof DeviceError && error.code === "full"
        ? new DriveError("full", error.message)
        : error;
    });
  }

  async downloadFile(remotePath: string, target: DownloadTarget): Promise<void> {
    const size = await cloudContainer.download(await pathOf(remotePath), target.path);
    if (size === undefined) throw new DriveError("missing", `File does not exist in iCloud: ${remotePath}`);
    target.onProgress(size);
  }

  async deleteFile(remotePath: string): Promise<void> {
    const placeholder = remotePath.replace(/[^/]+$/, ".$&.icloud");
    for (const path of [remotePath, placeholder]) await cloudContainer.remove(await pathOf(path));
  }
}

async function pathOf(path: string): Promise<string[]> {
  if (!(await cloudContainer.isAvailable())) throw new DriveError("unavailable", "iCloud is not available");
  return segmentsOf(path);
}
