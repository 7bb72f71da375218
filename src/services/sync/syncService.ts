// Hands out the drives of the user's data sources. One is kept for as long as its credential stays the same, with its
// connections and what it remembers.

import type { CloudToken } from "@/kit/drives/driveClient";
import { megaSessions } from "@/kit/drives/mega/megaConstants";
import { SyncUtil } from "@/kit/drives/syncUtil";
import { ConfigService } from "@/kit/settings/configService";
import { createQueue, type SerialQueue } from "@/kit/util/serialQueue";
import { i18n } from "@/locales/i18n";
import { hasDataSource } from "@/services/library/libraryFolders";
import { registerExitAppCallback } from "../account/session";
import { toast } from "../toast";
import { TokenService } from "../tokenService";
import { getCloudConfig, removeAllCloudConfig } from "./cloudToken";
import { mayLibrarySync } from "./mergeConsent";

type Cache = Map<string, { record: CloudToken; drive: SyncUtil }>;

const syncUtilCache: Cache = new Map();
const pickerUtilCache: Cache = new Map();
const caches = [syncUtilCache, pickerUtilCache];
const lines = new Map<string, SerialQueue>();

export const SyncService = {
  /** The drive of the default data source; the empty one, whose `type` is empty, when it cannot be had now. */
  async getSyncUtil(): Promise<SyncUtil> {
    if (!(await isSignedIn()) || !(await mayLibrarySync())) return noDrive();
    const type = ConfigService.getItem("defaultSyncOption");
    if (type) return driveOf(syncUtilCache, type, {});
    toast.error(i18n.t("Please add data source in the setting"));
    return noDrive();
  },

  /** A data source from its root, as the import screen browses it. */
  async getPickerUtil(type: string): Promise<SyncUtil> {
    return (await isSignedIn()) ? driveOf(pickerUtilCache, type, { baseFolder: "" }) : noDrive();
  },

  /** A source's credential, ready for use; null when there is none. */
  getCloudConfig(type: string): Promise<CloudToken | null> {
    const inTurn = lines.get(type) ?? createQueue();
    lines.set(type, inTurn);
    return inTurn(() => getCloudConfig(type));
  },

  /** Gives up what waits for this source, and ends its connections. */
  removeSyncUtil(type: string): void {
    for (const cache of caches) {
      const drive = cache.get(type)?.drive;
      cache.delete(type);
      void drive?.giveUp();
    }
  },

  /** Ends the connections that drives keep open; the next use opens them again. A transfer goes on while it can. */
  closeClients(): void {
    for (const { drive } of caches.flatMap((cache) => [...cache.values()])) {
      if (drive.getStats().running === 0) void drive.closeClients();
    }
  },
};

registerExitAppCallback(() => {
  for (const type of lines.keys()) SyncService.removeSyncUtil(type);
  removeAllCloudConfig();
  megaSessions.clear();
});

const noDrive = () => new SyncUtil("", {});
const isSignedIn = async () => (await TokenService.getToken("is_authed")) === "yes";

async function driveOf(cache: Cache, type: string, more: CloudToken): Promise<SyncUtil> {
  const record = await SyncService.getCloudConfig(type);
  if (!record) return noDrive();
  const known = cache.get(type);
  if (known?.record === record) return known.drive;
  // A run that has the old drive goes on with it; only drives without tokens hold connections.
  if (!record.refresh_token) void known?.drive.closeClients();
  const renewed = async () => {
    const now = await SyncService.getCloudConfig(type);
    return now && { ...now, ...more };
  };
  const drive = new SyncUtil(type, { ...record, ...more }, record.refresh_token ? { renewed } : {});
  cache.set(type, { record, drive });
  return drive;
}

/** Whether the default source holds no library yet. Rejects when that cannot be seen. */
export async function isCloudEmpty(): Promise<boolean> {
  if (!hasDataSource()) return true;
  const names = await (await SyncService.getSyncUtil()).listFiles("config");
  return !names.some((name) => name === "sync.json" || name.endsWith(".db"));
}
