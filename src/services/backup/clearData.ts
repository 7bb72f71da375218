// Empties the caches, or all that the app holds of the library. Each rejects when something has stayed.

import { cacheDirectory, documentDirectory, files } from "@/device/storage/files";
import { keyValue } from "@/device/storage/keyValue";
import { databaseList } from "@/kit/records/databaseList";
import { configList } from "@/kit/settings/configList";
import { ConfigService } from "@/kit/settings/configService";
import { deleteSecrets, isSecretGroup } from "@/kit/settings/secretFields";
import { ensureTTSCacheDir, TTS_CACHE_DIR } from "../app/appSizes";
import { BookUtil } from "../library/bookUtil";
import { entriesOf } from "../library/libraryFolders";
import { afterWrites, DatabaseService, whileClosed } from "../records/databaseService";
import { clearConfig } from "../sync/configDocument";
import { TokenService } from "../tokenService";
import { UNFINISHED } from "./replaceLibrary";

/** On a phone the settings store lies in this folder. */
const SETTINGS_FOLDER = "SQLite";

export const clearCache = (): Promise<void> => emptyFolders([cacheDirectory]);

export const clearTTSCache = (): Promise<void> => emptyFolders([TTS_CACHE_DIR]).finally(ensureTTSCacheDir);

/** The sign-in and the reader's settings stay. */
export async function clearAllData(): Promise<void> {
  // First: without their records nobody would know of them.
  await afterWrites(forgetSecrets);
  await whileClosed(databaseList, async () => {
    clearConfig("config");
    clearConfig("sync");
    ConfigService.setReaderConfig("systemFont", "");
    ConfigService.setAllListConfig([], "fontList");
    ConfigService.setAllObjectConfig({}, "customFonts");
    for (const name of ["defaultSyncOption", "dataSourceList", UNFINISHED]) ConfigService.removeItem(name);
    // On a full disk the files have to go before the settings can be written.
    await emptyFolders([cacheDirectory, documentDirectory], SETTINGS_FOLDER).finally(
      BookUtil.clearBookNameList,
    );
    await keyValue.saved();
  });
}

async function forgetSecrets(): Promise<void> {
  for (const group of configList) {
    if (!isSecretGroup(group)) continue;
    for (const key of Object.keys(ConfigService.getAllObjectConfig(group)))
      await deleteSecrets(TokenService, group, key);
  }
  for (const key of await DatabaseService.getAllRecordKeys("plugins"))
    await deleteSecrets(TokenService, "plugins", key);
  for (const drive of ConfigService.getAllListConfig("dataSourceList"))
    await TokenService.setToken(`${drive}_token`, "");
}

/** What cannot be removed does not keep the rest. */
async function emptyFolders(folders: readonly string[], except?: string): Promise<void> {
  let isEmpty = true;
  for (const folder of folders) {
    for (const { name } of await entriesOf(folder)) {
      if (name === except) continue;
      await files.remove(files.join(folder, name)).catch((error) => {
        console.error(`${name} could not be removed`, error);
        isEmpty = false;
      });
    }
  }
  if (!isEmpty) throw new Error("Cleanup failed");
}
