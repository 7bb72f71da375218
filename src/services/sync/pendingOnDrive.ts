// Changes of this device that the drive may not have yet, by folder and book: a cover that was picked or deleted, the
// files of a deleted book. They are noted before the drive is asked, and cleared when it has succeeded.

import { createKey } from "@/kit/records/recordKey";
import { ConfigService } from "@/kit/settings/configService";
import type { FileTask } from "@/kit/sync/fileTasks";
import { hasDataSource } from "../library/libraryFolders";

type Folder = FileTask["folder"];

/** An item that is not synced. Each note has a unique value, so that clearing an old one does not clear a newer one. */
const PENDING = "driveDebts";

export function markPending(folder: Folder, keys: readonly string[]): void {
  if (!hasDataSource()) return;
  for (const key of keys) ConfigService.setObjectConfig(`${folder}/${key}`, createKey(), PENDING, false);
}

/** The notes' values by the books' keys. */
export function pendingIn(folder: Folder): Map<string, string> {
  const notes = Object.entries(ConfigService.getAllObjectConfig<string>(PENDING));
  return new Map(
    notes.flatMap(([place, value]) =>
      place.startsWith(`${folder}/`) ? [[place.slice(folder.length + 1), value]] : [],
    ),
  );
}

export function clearPending(folder: Folder, key: string, value: string | undefined): void {
  const place = `${folder}/${key}`;
  if (value && ConfigService.getObjectConfig(place, PENDING, "") === value)
    ConfigService.deleteObjectConfig(place, PENDING, false);
}
