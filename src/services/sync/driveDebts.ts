// What this device has changed and the drive may not have followed yet, by folder and book: a cover that was picked or
// deleted, the files of a book that is gone. Noted before the drive is asked, and kept until it has done it.

import { createKey } from "@/kit/records/recordKey";
import { ConfigService } from "@/kit/settings/configService";
import type { FileTask } from "@/kit/sync/fileTasks";
import { hasDataSource } from "../library/libraryFolders";

type Folder = FileTask["folder"];

/** Stays on this device. Each entry has a value of its own, so that a newer change is not taken for done. */
const DEBTS = "driveDebts";

export function oweDrive(folder: Folder, keys: readonly string[]): void {
  if (!hasDataSource()) return;
  for (const key of keys) ConfigService.setObjectConfig(`${folder}/${key}`, createKey(), DEBTS, false);
}

/** The values by the books' keys. */
export function debtsIn(folder: Folder): Map<string, string> {
  const debts = Object.entries(ConfigService.getAllObjectConfig<string>(DEBTS));
  return new Map(
    debts.flatMap(([place, value]) =>
      place.startsWith(`${folder}/`) ? [[place.slice(folder.length + 1), value]] : [],
    ),
  );
}

export function settleDebt(folder: Folder, key: string, value: string | undefined): void {
  const place = `${folder}/${key}`;
  if (value && ConfigService.getObjectConfig(place, DEBTS, "") === value)
    ConfigService.deleteObjectConfig(place, DEBTS, false);
}
