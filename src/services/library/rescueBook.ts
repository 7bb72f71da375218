// Takes a book out of the trash. Another device may still show it there, and delete it for good before it hears of this.
// So the book and all that is deleted with it count as created again, which outlives such a deletion, and its places in
// lists as added again.

import { takeFromTrash } from "@/kit/library/trash";
import { ConfigService, type SyncRecordKey } from "@/kit/settings/configService";
import { timeOfStamp } from "@/kit/sync/compareJournals";
import { ConfigDocument, journalKeyOf, TRASH } from "@/kit/sync/configDocument";
import { COVER_CHOICES } from "@/kit/sync/coverTasks";
import { timeAfter } from "@/kit/sync/journal";
import { originsIn, textOfOrigins } from "@/kit/sync/listOrigins";
import { readColumns, recordAddress } from "../records/databaseService";
import { driveCloud, serverCloud } from "../sync/syncClouds";
import { SyncService } from "../sync/syncService";
import { openSyncStorage } from "../sync/syncStorage";
import { syncServer } from "../sync/veldoSync";
import { hasDataSource } from "./libraryFolders";

export async function rescueBook(key: string): Promise<void> {
  for (const table of ["notes", "bookmarks"] as const) {
    const records = await readColumns(table, ["key"], `SELECT key FROM ${table} WHERE bookKey = ?`, [key]);
    for (const record of records) renew(recordAddress(table, record.key));
  }
  for (const name of ["recordLocation", COVER_CHOICES])
    if (ConfigService.getObjectConfig(key, name, null))
      renew({ type: "config", catergory: "objectConfig", name, key });
  renew(recordAddress("books", key));
  takeFromTrash(key);
  await renewInLists(key);
}

/** Also what has no journal entry yet, as in a library that is older than its first sync. */
function renew(address: SyncRecordKey): void {
  const known = ConfigService.getSyncRecord(address);
  const revives = timeAfter(known, Date.now());
  ConfigService.setSyncRecord(address, { ...known, operation: "update", revives });
}

/** The book's entries get a later origin than any sync that another device can know. */
async function renewInLists(key: string): Promise<void> {
  const { deviceId, readMemory, keepMemory, readSetting } = await openSyncStorage();
  const lastSync = timeOfStamp(readSetting({ kind: "objectConfig", item: "cloudSyncTime", key: deviceId }));
  const id = JSON.stringify(key);
  const origins = originsIn(await readMemory("listOrigins"), () => []);
  for (const [list, known] of origins)
    if (known.has(id)) origins.set(list, new Map(known).set(id, [deviceId, lastSync + 1]));
  if (origins.size > 0) await keepMemory("listOrigins", textOfOrigins(origins, true));
}

/**
 * To be called for a book in the trash that is about to be deleted. The answer looks whether another device may have
 * rescued it; its files on the drive must stay then.
 */
export async function findRescue(key: string): Promise<() => Promise<boolean>> {
  const origins = originsIn(await (await openSyncStorage()).readMemory("listOrigins"), () => []);
  const isKnownElsewhere = origins.get(journalKeyOf(TRASH))?.has(JSON.stringify(key));
  return async () => {
    if (!isKnownElsewhere || !hasDataSource()) return false;
    try {
      const server = syncServer();
      const cloud = server ? serverCloud(server) : driveCloud(await SyncService.getSyncUtil());
      const document = new ConfigDocument((await cloud.getCloudConfig("config")) ?? {});
      const theirs = document.valueAt(TRASH);
      return !Array.isArray(theirs) || !theirs.includes(key);
    } catch (error) {
      console.error("It is not known whether another device has rescued the book", error);
      return true;
    }
  };
}
