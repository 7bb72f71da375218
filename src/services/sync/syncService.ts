// The way to the drive that the library syncs with.

import { SyncUtil } from "@/kit/drives/syncUtil";

export const SyncService = {
  /** The drive of the current data source. Nobody can add one yet. */
  getSyncUtil: async (): Promise<SyncUtil> => new SyncUtil("", {}),
  /** A data source as the import screen browses it. */
  getPickerUtil: async (_source: string): Promise<SyncUtil> => new SyncUtil("", {}),
  /** Ends the connections that drives keep open; the next use opens them again. */
  closeClients: (): void => {},
};
