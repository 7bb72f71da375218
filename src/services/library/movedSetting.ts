// Moves a book's entry in a setting to another key. A move is no edit: the entry keeps the time of its last edit, so that
// a newer one by another device still wins.

import { ConfigService, type SyncRecordKey } from "@/kit/settings/configService";

const addressIn = (name: string, key: string): SyncRecordKey => ({
  type: "config",
  catergory: "objectConfig",
  name,
  key,
});

export const timeOf = (name: string, key: string): number =>
  ConfigService.getSyncRecord(addressIn(name, key)).time || 0;

/** Whether the entry at `from` was changed after the one at `into`, or is the only one. */
export function isNewer(name: string, from: string, into: string): boolean {
  const [theirs, ours] = [timeOf(name, from), timeOf(name, into)];
  return theirs > ours || (ours === 0 && !ConfigService.getObjectConfig(into, name, null));
}

/** The entry at `from` stays: another device may still change it, and then the newer one moves again. */
export function takeOver(name: string, from: string, into: string, value: unknown): void {
  const address = addressIn(name, into);
  const entry = { ...ConfigService.nextSyncRecord(address, "update"), time: timeOf(name, from) };
  ConfigService.setObjectConfig(into, value, name, false);
  ConfigService.setSyncRecord(address, entry);
}
