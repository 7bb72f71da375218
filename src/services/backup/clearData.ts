// Clears the caches, or the whole library on this device. Both reject if something could not be removed.

import { forgetHostKeys } from "@/device/network/remoteFiles";
import { cacheDirectory, documentDirectory, files } from "@/device/storage/files";
import { keyValue } from "@/device/storage/keyValue";
import { driveKinds } from "@/kit/drives/driveKinds";
import { databaseList } from "@/kit/records/databaseList";
import { ConfigService } from "@/kit/settings/configService";
import { KeyValueStore } from "@/kit/settings/keyValueStore";
import { readerSettings } from "@/kit/settings/readerSettings";
import { deleteSecrets, isSecretGroup, secretFields } from "@/kit/settings/secretFields";
import { ensureTTSCacheDir, TTS_CACHE_DIR } from "../app/appSizes";
import { BookUtil } from "../library/bookUtil";
import { entriesOf } from "../library/libraryFolders";
import { afterWrites, DatabaseService } from "../records/databaseService";
import { withTablesClosed } from "../records/tables";
import { TokenService } from "../tokenService";

/** On a phone the settings store lies in this folder. */
const SETTINGS_FOLDER = "SQLite";

export const clearCache = (): Promise<void> => emptyFolders([cacheDirectory]);

export const clearTTSCache = (): Promise<void> => emptyFolders([TTS_CACHE_DIR]).finally(ensureTTSCacheDir);

/** The session, and how the app looks and works. All other items of the settings store are data, also future ones. */
const keptItems = [
  "readerConfig",
  "serverRegion",
  "appPlatform",
  "appVersion",
  "appIconName",
  "sortedTabList",
  "sortedFloatingButtonList",
  "hiddenFloatingButtonList",
  "sortedMenuList",
  "hiddenMenuList",
  "areOwnStylesComplete",
];

export async function clearAllData(): Promise<void> {
  // Deleted first, because they are found through the records.
  await afterWrites(forgetSecrets);
  await withTablesClosed(databaseList, async () => {
    for (const name of keyValue.names()) if (!keptItems.includes(name)) ConfigService.removeItem(name);
    for (const key of Object.keys(KeyValueStore.textsOf("readerConfig"))) {
      if (!isPreference(key)) KeyValueStore.setEntry("readerConfig", key, undefined);
    }
    // Files first: on a full disk, the settings cannot be written before there is room.
    await emptyFolders([cacheDirectory, documentDirectory], SETTINGS_FOLDER).finally(
      BookUtil.clearBookNameList,
    );
    await keyValue.saved();
  });
}

/** Others name what is gone now, or hold the user's own words. */
const isPreference = (key: string): boolean =>
  Object.entries(readerSettings).some(([name, { kind }]) => name === key && kind !== "own");

async function forgetSecrets(): Promise<void> {
  for (const group of Object.keys(secretFields).filter(isSecretGroup)) {
    const records = Object.keys(ConfigService.getAllObjectConfig(group));
    const keys = group === "plugins" ? await DatabaseService.getAllRecordKeys(group) : records;
    for (const key of keys) await deleteSecrets(TokenService, group, key);
  }
  for (const drive of Object.keys(driveKinds)) await TokenService.deleteToken(`${drive}_token`);
  await forgetHostKeys();
}

/** Continues after a failure, and rejects at the end. */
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
