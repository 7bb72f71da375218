// Creates the app's folders, the local server's web root, and the database files.

import { assetDirectory, cacheDirectory, documentDirectory, files } from "@/device/storage/files";
import { databaseList } from "@/kit/records/databaseList";
import { DatabaseService } from "../records/databaseService";
import { imagePath } from "../records/tables";

const documentFolders = ["book", "config", "cover", "package", "font", "temp", "background", "tts"];
const cacheFolders = ["temp", "backup", "restore"];

const websiteFolder = files.join(documentDirectory, "website");
const unpackedVersion = files.join(websiteFolder, "version.txt");
const shippedVersion = files.join(assetDirectory, "lib", "version.txt");
const shippedArchive = files.join(assetDirectory, "lib", "webroot.zip");

export const FolderUtil = {
  /** Creates the folders, and unpacks the web root if this version of the app comes with a new one. */
  async initLocalFolder(): Promise<void> {
    for (const name of documentFolders) await files.makeFolder(files.join(documentDirectory, name));
    for (const name of cacheFolders) await files.makeFolder(files.join(cacheDirectory, name));
    try {
      if (!(await isWebsiteCurrent())) await FolderUtil.unzipWebsite();
    } catch (error) {
      console.error("initLocalFolder error", error);
    }
  },

  async unzipWebsite(): Promise<void> {
    if (!(await files.info(shippedArchive)).exists) return;
    await files.unzip(shippedArchive, websiteFolder);
    console.info("unzip website success");
    // Written last, so that an interrupted unpacking is repeated at the next start.
    if ((await files.info(shippedVersion)).exists) await files.copy(shippedVersion, unpackedVersion);
  },

  /** Creates missing database files and opens the others, so that a damaged one is reported when the app starts. */
  async initLocalDatabase(): Promise<void> {
    for (const table of databaseList) {
      try {
        if ((await files.info(imagePath(table))).exists) await DatabaseService.getConnection(table);
        else await DatabaseService.dumpDatabase(table, true);
      } catch (error) {
        console.error(error, "init database failed");
      }
    }
  },
};

async function isWebsiteCurrent(): Promise<boolean> {
  if (!(await files.info(unpackedVersion)).exists) return false;
  if (!(await files.info(shippedVersion)).exists) return true;
  return (await files.readText(unpackedVersion)) === (await files.readText(shippedVersion));
}
