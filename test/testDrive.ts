// A drive in memory, in the place of the one that the library would sync with.

import { vi } from "vitest";
import { documentDirectory, files } from "@/device/files";
import { ConfigService } from "@/kit/settings/configService";
import { SyncService, type SyncUtil } from "@/services/sync/syncService";

export interface TestDrive extends SyncUtil {
  /** By folder and name. */
  content: Map<string, string>;
}

export function connectTestDrive(content: Record<string, string> = {}): TestDrive {
  const stored = new Map(Object.entries(content));
  const local = (folder: string, name: string) => files.join(documentDirectory, folder, name);
  const drive: TestDrive = {
    content: stored,
    uploadFile: async (name, remoteName, folder) => {
      stored.set(`${folder}/${remoteName}`, await files.readText(local(folder, name)));
      return true;
    },
    downloadFile: async (remoteName, name, folder) => {
      const text = stored.get(`${folder}/${remoteName}`);
      if (text !== undefined) await files.write(local(folder, name), text);
      return text !== undefined;
    },
    deleteFile: async (name, folder) => stored.delete(`${folder}/${name}`),
    listFiles: async (folder) =>
      [...stored.keys()].flatMap((path) =>
        path.startsWith(`${folder}/`) ? path.slice(folder.length + 1) : [],
      ),
    getDownloadedSize: () => 0,
  };
  ConfigService.setItem("defaultSyncOption", "webdav");
  vi.spyOn(SyncService, "getSyncUtil").mockResolvedValue(drive);
  return drive;
}
