// A book in the trash keeps all that belongs to it, and stands in no other list until it is taken out.

import { ConfigService } from "../settings/configService";

const TRASH = "deletedBooks";

/** Of these books and collections, those that are not in the trash. */
export function outsideTrash(keys: readonly string[]): readonly string[] {
  const deleted = new Set(ConfigService.getAllListConfig(TRASH));
  return deleted.size > 0 ? keys.filter((key) => !deleted.has(key)) : keys;
}

export const isInTrash = (key: string): boolean => ConfigService.getAllListConfig(TRASH).includes(key);

export const moveToTrash = (key: string): void => ConfigService.setListConfig(key, TRASH);

export const takeFromTrash = (key: string): void => ConfigService.deleteListConfig(key, TRASH);
