// Every download goes to a temporary file first, and gets its name only when it is complete.

import { cacheDirectory, files } from "@/device/storage/files";
import { createKey } from "../records/recordKey";
import { DriveError } from "./driveClient";

/**
 * `fetch` fills the temporary file, `isWhole` checks its size, and then it is moved to `to`. After a failure, a file
 * that was at `to` is unchanged.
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
