// Tests a credential by uploading a small file to its drive and deleting it again.

import { files } from "@/device/storage/files";
import { type CloudToken, DriveError, fieldOf } from "@/kit/drives/driveClient";
import { SyncUtil } from "@/kit/drives/syncUtil";
import { i18n } from "@/locales/i18n";
import { toast } from "../toast";
import { configPath } from "./syncDocuments";

const NAME = "test.txt";

/** Null when it works, else what went wrong. */
export async function testConnection(type: string, record: CloudToken): Promise<DriveError | null> {
  // A drive of its own, outside the cache of `SyncService`, so closing it below does not touch a
  // drive that a sync is using.
  const drive = new SyncUtil(type, record);
  try {
    await files.write(configPath(NAME), "Hello World!");
    const isUploaded = await drive.uploadFile(NAME, NAME, "config");
    // Deleting is part of the test: a drive that takes the file but cannot remove it does not
    // pass.
    if (isUploaded && (await drive.deleteFile(NAME, "config"))) return null;
    if (!isUploaded && type === "webdav" && fieldOf(record, "url").includes("dav.jianguoyun.com")) {
      const hint =
        "Please make sure the VeldoReader folder is created in the root directory of your Jianguoyun account, not in the My Jianguoyun folder.";
      toast.error(i18n.t(hint), { id: "jianguoyun-folder-error", duration: 4_000 });
    }
    // An upload or deletion can answer false without a recorded failure, and the caller must still
    // get an error, since null means success.
    return drive.lastFailure ?? new DriveError("other", "The drive does not list the file that it took");
  } finally {
    // Runs after success, failure and a thrown error alike, so the local file does not stay
    // behind.
    await files.remove(configPath(NAME));
    await drive.closeClients();
  }
}
