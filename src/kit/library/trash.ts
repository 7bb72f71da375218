// The trash is a list of book keys. A book in the trash keeps its file, notes and progress, but no other list shows it
// until it is restored.

import { ConfigService } from "../settings/configService";

const TRASH = "deletedBooks";

/** Filters out the keys that are in the trash. */
export function outsideTrash(keys: readonly string[]): readonly string[] {
  const deleted = new Set(ConfigService.getAllListConfig(TRASH));
  return deleted.size > 0 ? keys.filter((key) => !deleted.has(key)) : keys;
}

export const isInTrash = (key: string): boolean => ConfigService.getAllListConfig(TRASH).includes(key);

export const moveToTrash = (key: string): void => ConfigService.setListConfig(key, TRASH);

export const takeFromTrash = (key: string): void => ConfigService.deleteListConfig(key, TRASH);
