// The way to the drive that the library syncs with.

/** What the library asks of a drive. Names are those of files in one of the drive's folders. */
export interface SyncUtil {
  uploadFile: (localName: string, remoteName: string, folder: string) => Promise<boolean>;
  downloadFile: (remoteName: string, localName: string, folder: string) => Promise<boolean>;
  deleteFile: (name: string, folder: string) => Promise<boolean>;
  listFiles: (folder: string) => Promise<readonly string[]>;
  /** Bytes of the running download, or of the last one. */
  getDownloadedSize: () => number;
}

/** Nobody can add a data source yet: nothing is there, and nothing is transferred. */
const noDrive: SyncUtil = {
  uploadFile: async () => false,
  downloadFile: async () => false,
  deleteFile: async () => false,
  listFiles: async () => [],
  getDownloadedSize: () => 0,
};

export const SyncService = {
  /** The drive of the current data source. */
  getSyncUtil: async (): Promise<SyncUtil> => noDrive,
  /** A data source as the import screen browses it. */
  getPickerUtil: async (_source: string): Promise<SyncUtil> => noDrive,
  /** Ends the connections that drives keep open; the next use opens them again. */
  closeClients: (): void => {},
};
