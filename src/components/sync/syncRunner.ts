// Runs a sync for the user: checks the conditions, shows toasts, keeps the screen on, and updates the screens
// afterwards.

import { activateKeepAwakeAsync, deactivateKeepAwake } from "expo-keep-awake";
import { fieldOf } from "@/kit/drives/driveClient";
import { isReachable } from "@/kit/drives/driveKinds";
import type { SyncUtil } from "@/kit/drives/syncUtil";
import { ConfigService } from "@/kit/settings/configService";
import { isOn } from "@/kit/settings/setting";
import { i18n } from "@/locales/i18n";
import { explainFailure } from "@/services/explainFailure";
import { koreader } from "@/services/integrations/outsideServices";
import { currentReader } from "@/services/library/currentReader";
import { getBookPartialMd5 } from "@/services/library/getBookPartialMd5";
import { claimLibrary, isMergeRefused, UnmetLibrary } from "@/services/sync/mergeConsent";
import { currentSource, sourceLabel } from "@/services/sync/sourceLabel";
import { failureText } from "@/services/sync/syncFailure";
import { syncLibrary } from "@/services/sync/syncLibrary";
import { SyncService } from "@/services/sync/syncService";
import { syncServer } from "@/services/sync/veldoSync";
import { toast } from "@/services/toast";
import { useBookStore } from "@/stores/bookStore";
import { fetchLibraryFiles } from "@/stores/libraryFiles";
import { type UserInfo, useManagerStore } from "@/stores/managerStore";
import { useNoteStore } from "@/stores/noteStore";
import { takeRepeat } from "@/stores/requestSync";
import { askToMerge } from "./mergeQuestion";
import { progressToast, usableDrive } from "./syncMessages";

/**
 * The same tag must be used to keep the screen on and to release it.
 */
const KEEP_AWAKE = "syncTask";
/** Veldo Sync is only offered to accounts created after this time, in seconds since 1970. */
const OFFERED_SINCE = 1_769_875_200;
/**
 * Shared by the toasts of one sync, so that start, progress and result replace each other instead
 * of piling up.
 */
const id = "sync";
const { t } = i18n;

let isRunning = false;

/**
 * Asked anew before each message, since a book may be opened during the sync. It governs progress
 * and success only; failures are shown in any case.
 */
const isVisible = () => !isOn("hideSyncProgress") && !currentReader();

/** Runs the requested sync. The store's flags are always reset afterwards. */
export async function runRequestedSync(): Promise<void> {
  // Leaves before the `try`, so a second call does not reset the flags of the sync that is still
  // running.
  if (isRunning) return;
  const { autoRefreshing, isAuthed } = useManagerStore.getState();
  // An automatic sync without a data source, or after the merge was refused, ends without a word.
  // The same sync asked for by the user goes on and gets a message or the question.
  const isDropped = !isAuthed || (autoRefreshing && (!currentSource() || isMergeRefused()));
  isRunning = true;
  try {
    if (!isAuthed && !autoRefreshing) toast.plain(t("Please sign in to use this feature"), { id });
    if (isDropped) return;
    if (currentSource()) {
      // `syncTask` catches its own failures, so a failed run still lets a requested repeat and the
      // KOReader sync follow.
      do await syncTask();
      while (takeRepeat());
    } else if (!isOn("isEnableKoReaderSync")) toast.error(t("Please add data source in the setting"));
    // Not awaited: the flags are reset while it may still be running. It handles its own errors,
    // so nothing is left unhandled.
    void handleKOReaderSync();
  } finally {
    // Must come before the store update, whose subscribers run at once: one that asked for a new
    // sync there would otherwise be turned away.
    isRunning = false;
    useManagerStore.setState({ refreshing: false, autoRefreshing: false });
  }
}

async function syncTask(): Promise<void> {
  // The sync does not wait for this, and a failure only costs a warning.
  const awake = activateKeepAwakeAsync(KEEP_AWAKE);
  awake.catch((error) => console.warn("The screen may go dark", error));
  try {
    const user = await useManagerStore.getState().fetchUserInfo();
    const drive = await beforeSync(user);
    if (!drive) return;
    const server = syncServer();
    if (!server && isVisible()) toast.loading(`${t("Start syncing")} (${sourceLabel()})`, { id });
    const onProgress = progressToast(id, isVisible);
    // `showSynced` is handed in as `onArrived`, so it is `syncLibrary` that decides when the
    // screens are updated, not the end of this method.
    await syncLibrary({ drive, server, onRead: claimLibrary, onProgress, onArrived: showSynced });
    await handleSuccess(user);
  } catch (error) {
    // Not reported as a failure: the toast goes and the user is asked instead. The question is not
    // awaited, so the sync ends and the flags are reset while it is open.
    if (error instanceof UnmetLibrary) {
      toast.dismiss(id);
      return void askToMerge();
    }
    console.error("The sync failed:", error);
    toast.error(failureText(error), { id, duration: 6_000 });
  } finally {
    // Also done after a failure, since a sync that broke off may already have transferred files.
    void fetchLibraryFiles();
    // Waits for the activation, so the release cannot overtake it. If the activation failed, there
    // is nothing to release and the error, already logged above, is swallowed.
    awake.then(() => deactivateKeepAwake(KEEP_AWAKE)).catch(() => {});
  }
}

/** Returns the drive to sync with, or null after telling the user why the sync is impossible. */
async function beforeSync({ default_sync_option: serverSource }: UserInfo): Promise<SyncUtil | null> {
  const source = currentSource();
  // Only two different known sources conflict. With "webdav" here and "dropbox" on the server the
  // sync stops; if the server names none, it goes on.
  if (source && isOn("isEnableVeldoSync") && serverSource && serverSource !== source) {
    const text =
      "When Veldo Sync is enabled, the default sync options in the local and cloud must be the same, please set the local default sync option to ";
    const label = sourceLabel(serverSource);
    const unavailable = "This kind of data source is not available on this device.";
    toast.error(isReachable(serverSource) ? t(text) + label : `${label}: ${t(unavailable)}`, {
      duration: 4_000,
    });
    return null;
  }
  return usableDrive();
}

/** Updates all data on the screens that a sync can change. */
export async function showSynced(): Promise<void> {
  // Forced, because names, pins and collections may have changed even if the list of keys has not.
  await useBookStore.getState().fetchBooks(true);
  // Books, notes and files are loaded one after the other; the store's lists below are only
  // started and not waited for.
  await useNoteStore.getState().fetchNotes(true);
  await fetchLibraryFiles();
  const store = useManagerStore.getState();
  store.fetchRecentBookList();
  store.fetchShelfList();
  store.fetchSortedShelfList();
  store.fetchKindleDeviceList();
  // Counting up gives a new value on each call, whatever the key was before.
  store.setRenderBookKey((key) => key + 1);
}

async function handleSuccess(user: UserInfo): Promise<void> {
  // With messages hidden, a progress toast from before a book was opened may still stand, so it is
  // removed.
  if (isVisible()) toast.success(t("Synchronization successful"), { id, duration: 2_000 });
  else toast.dismiss(id);
  if (currentSource() === "adrive" && !isOn("hasShowAliyunWarning")) {
    ConfigService.setReaderConfig("hasShowAliyunWarning", "yes");
    const text =
      "We have bypassed the synchronization of book cover for Aliyun Drive, covers will be downloaded automatically when you open the book next time.";
    // Has the id of the success toast and therefore takes its place. The setting above limits this
    // to one time.
    toast.success(t(text), { id, duration: 4_000 });
  }
  if (isOn("isFirstSync") && !isOn("isEnableVeldoSync")) await offerVeldoSync(user);
}

async function offerVeldoSync({ time_created: created }: UserInfo): Promise<void> {
  // Stored before the checks below, so the offer is considered once, even if it is then not made.
  ConfigService.setReaderConfig("isFirstSync", "no");
  const url = fieldOf((await SyncService.getCloudConfig(currentSource())) ?? {}, "url");
  // A drive in the local network is fast enough without Veldo Sync.
  const isNear = ["192.168.", "127.0.0.1", "localhost"].some((part) => url.includes(part));
  // An account without a creation time passes this check and gets the offer.
  if (isNear || (created && created < OFFERED_SINCE)) return;
  setTimeout(() => {
    const { currentSheet, setCurrentSheet } = useManagerStore.getState();
    // The offer must not replace a sheet that the user has opened.
    if (!currentSheet) setCurrentSheet("veldoSyncSheet");
  }, 1_000);
}

async function handleKOReaderSync(): Promise<void> {
  if (!isOn("isEnableKoReaderSync")) return;
  // An id of its own, so that this toast and that of the drive's sync do not replace each other.
  const own = { id: "koreader-sync" };
  const named = (text: string) => `${text} (KOReader)`;
  try {
    if (isVisible()) toast.loading(named(t("Start syncing")), own);
    const { pulledBooks, failure } = await koreader.syncKOReaderProgress(getBookPartialMd5);
    // Comes before the failure is thrown: if two books were pulled and a third failed, the two new
    // positions are shown and the error is still reported.
    if (pulledBooks > 0) useManagerStore.getState().setRenderBookKey((key) => key + 1);
    if (failure) throw failure;
    if (isVisible()) toast.success(named(t("Synchronization successful")), own);
    else toast.dismiss(own.id);
  } catch (error) {
    console.error("KOReader sync error:", error);
    toast.error(explainFailure("KOReader", error), { ...own, duration: 6_000 });
  }
}
