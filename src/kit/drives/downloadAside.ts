// The one way by which a drive's file gets a name on this device: aside, check, rename.

import { cacheDirectory, files } from "@/device/storage/files";
import { createKey } from "../records/recordKey";
import { DriveError } from "./driveClient";

/**
 * Lets `fetch` fill a temporary file and gives that the address `to` when `isWhole` agrees with its size. After a
 * failure, what stood at `to` is as it was.
 */
export async function downloadAside(
  to: string,
  fetch: (path: string) => Promise<void>,
  isWhole: (size: number) => Promise<boolean>,
): Promise<void> {
  const path = files.join(cacheDirectory, "temp", `download-${createKey()}`);
  try {
    await fetch(path);
    const { exists, size } = await files.info(path);
    if (!exists) throw new DriveError("other", "The download wrote no file");
    if (!(await isWhole(size))) {
      throw new DriveError("other", "Downloaded file size does not match expected size.");
    }
    await files.move(path, to);
  } catch (error) {
    await files.remove(path);
    throw error;
  }
}
