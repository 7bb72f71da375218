// The app's folder in the iCloud Drive of macOS or Windows.

import { existsSync, mkdirSync } from "node:fs";
import { join } from "node:path";
import { homeFolder } from "./scan";

const drives = ["Library/Mobile Documents/com~apple~CloudDocs", "iCloudDrive"];

/** Undefined on a computer without iCloud Drive. */
export function cloudFolder(): string | undefined {
  const drive = drives.map((path) => join(homeFolder(), path)).find((path) => existsSync(path));
  if (!drive) return undefined;
  const folder = join(drive, "VeldoReader");
  mkdirSync(folder, { recursive: true });
  return folder;
}
