// An in-memory drive that replaces the one with which the library would sync.

import { vi } from "vitest";
import { files } from "@/device/storage/files";
import { type DriveClient, DriveError } from "@/kit/drives/driveClient";
import { SyncUtil } from "@/kit/drives/syncUtil";
import { ConfigService } from "@/kit/settings/configService";
import { SyncService } from "@/services/sync/syncService";

export interface TestDrive extends SyncUtil {
  /** The files' contents by "folder/name". */
  content: Map<string, string>;
}

/**
 * Call it before the code under test asks for its drive, since it sets the sync option and
 * replaces the service's answer.
 */
export function connectTestDrive(content: Record<string, string> = {}): TestDrive {
  const stored = new Map(Object.entries(content));
  const client: DriveClient = {
    // Names are given relative to the folder, and the size is the text's length in characters, not
    // bytes.
    listFileInfos: async (folder) =>
      [...stored]
        .filter(([path]) => path.startsWith(`${folder}/`))
        .map(([path, { length: size }]) => ({
          name: path.slice(folder.length + 1),
          size,
          type: "file",
          modified: "",
        })),
    uploadFile: async (from, path) => void stored.set(path, await files.readText(from)),
    downloadFile: async (path, target) => {
      // Compares with undefined because an empty file is also falsy, yet exists and can be
      // downloaded.
      const text = stored.get(path);
      if (text === undefined) throw new DriveError("missing", path);
      await files.write(target.path, text);
    },
    deleteFile: async (path) => void stored.delete(path),
  };
  // `content` is the very map that the client works on, so a test can look at or change the
  // drive's files directly.
  const drive = Object.assign(new SyncUtil("webdav", {}, { client, pace: 0 }), { content: stored });
  ConfigService.setItem("defaultSyncOption", "webdav");
  vi.spyOn(SyncService, "getSyncUtil").mockResolvedValue(drive);
  return drive;
}
