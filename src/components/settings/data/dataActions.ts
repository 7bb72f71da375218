// The actions of the data management page.

import { cacheDirectory } from "@/device/storage/files";
import { ConfigService } from "@/kit/settings/configService";
import { GIGABYTE } from "@/kit/util/formatting";
import { i18n } from "@/locales/i18n";
import type { TextKey } from "@/locales/textKey";
import { getDirectorySize } from "@/services/app/appSizes";
import { UpdateService } from "@/services/app/updateService";
import { runTask } from "@/services/backup/backupTask";
import { clearAllData, clearCache, clearTTSCache } from "@/services/backup/clearData";
import { restoreFromLocal } from "@/services/backup/restoreFromLocal";
import { startWebsiteServer } from "@/services/localServer/websiteServer";
import { toast } from "@/services/toast";
import { useBookmarkStore } from "@/stores/bookmarkStore";
import { useManagerStore } from "@/stores/managerStore";
import { usePluginStore } from "@/stores/pluginStore";
import { redrawLibrary } from "@/stores/refreshLibrary";
import { fetchBackgrounds } from "../../customise/backgrounds/backgrounds";
import { fetchFonts } from "../../customise/fonts/ownFonts";
import { openConfirmSheet } from "../../sheets/sheetRequests";
import { showSynced } from "../../sync/syncRunner";

/**
 * Restores a backup, clears caches or all data, and stores the cache limit. The clearings go
 * through `clear`, which runs them as a task and reports success; those for the temporary cache
 * and for all data are also wrapped in withRestart, which stops the local server first and reloads
 * the app afterwards. If the app isn't reloaded, showLibrary brings the stores and the library up
 * to date, as it does after a restore.
 */
export async function restoreLibrary(): Promise<void> {
  if (await restoreFromLocal()) await showLibrary();
}

export const clearTemporaryCache = (): Promise<boolean> =>
  clear("clear-cache", "Clearing cache...", () => withRestart(clearCache));

export const clearSpeechCache = (): Promise<boolean> =>
  clear("clear-tts-cache", "Clearing cache...", clearTTSCache);

/**
 * The question comes before the task starts, so declining it leaves the server running and shows
 * no progress.
 */
export async function clearEverything(): Promise<void> {
  if (!(await openConfirmSheet(i18n.t("Clear all data"), "confirmClearData"))) return;
  await clear("clear-data", "Clearing data...", () => withRestart(clearAllData));
}

/** Stores the cache limit in gigabytes. If the cache is already larger, it is emptied at once. */
export async function storeThreshold(threshold: number): Promise<void> {
  // One decimal is enough for the slider's steps of 0.5: 2 is stored as "2.0" and 2.5 as "2.5".
  ConfigService.setReaderConfig("autoCleanCacheSize", threshold.toFixed(1));
  toast.success(i18n.t("Modification successful"), { id: "threshold" });
  // A cache of exactly the limit is kept. Clearing goes through withRestart, so lowering the limit
  // can reload the app.
  if ((await getDirectorySize(cacheDirectory)) > threshold * GIGABYTE) await clearTemporaryCache();
}

/**
 * `id` names the task and its success toast. That toast comes only after `work` has resolved; an
 * error skips it and is passed to runTask.
 */
function clear(id: string, text: TextKey, work: () => Promise<void>): Promise<boolean> {
  return runTask({ id, name: id, text: i18n.t(text) }, async () => {
    await work();
    toast.success(i18n.t("Clear successfully"), { id });
  });
}

/** Restarts the app after successful work. After an error it does not, so that the user can read the message. */
async function withRestart(work: () => Promise<void>): Promise<void> {
  const store = useManagerStore.getState();
  let isRestarting = false;
  try {
    // The server is stopped before any data is deleted. This is inside the `try`, so a failure
    // here also leads to the steps in `finally`.
    await store.serverInstance?.stop();
    await work();
    isRestarting = await UpdateService.reloadApp();
  } finally {
    // Runs after an error and also when reloadApp returns false. The server was stopped above and
    // has to be started again, and the screens would otherwise show data that is gone. The error
    // itself still reaches the caller.
    if (!isRestarting) await Promise.all([startWebsiteServer(store), showLibrary()]);
  }
}

/** The selected app font may be missing in the restored backup. */
function forgetLostFont(): void {
  const { systemFont, customFonts, fetchSystemFont } = useManagerStore.getState();
  // Nothing to do if no font is selected or the selected one still exists.
  if (!systemFont || customFonts[systemFont]) return;
  ConfigService.setReaderConfig("systemFont", "");
  fetchSystemFont();
}

/**
 * The order matters: fetchFonts comes before forgetLostFont, which looks up the selected font in
 * customFonts. The library is redrawn last, once bookmarks and plugins have been fetched.
 */
async function showLibrary(): Promise<void> {
  await showSynced();
  const store = useManagerStore.getState();
  store.fetchTxtParserList();
  fetchFonts();
  forgetLostFont();
  fetchBackgrounds();
  store.fetchDefaultSyncOption();
  await Promise.all([useBookmarkStore.getState().fetchBookmarks(), usePluginStore.getState().fetchPlugins()]);
  redrawLibrary();
}
