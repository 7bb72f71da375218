// The actions on the sync settings page that choose, add and remove data sources, and turn Veldo Sync on or off.

import { ConfigService } from "@/kit/settings/configService";
import { isOn } from "@/kit/settings/setting";
import { type SyncOption, SyncOptions } from "@/kit/sync/syncOptions";
import { i18n } from "@/locales/i18n";
import type { TextKey } from "@/locales/textKey";
import { leadToLogin } from "@/services/account/session";
import { BookUtil } from "@/services/library/bookUtil";
import { bookFileName } from "@/services/library/libraryFolders";
import { unbindSource } from "@/services/sync/cloudToken";
import { currentSource } from "@/services/sync/sourceLabel";
import { isCloudEmpty, SyncService } from "@/services/sync/syncService";
import { tellServer } from "@/services/sync/veldoSync";
import { toast } from "@/services/toast";
import { useManagerStore } from "@/stores/managerStore";
import { requestSync, syncChanges } from "@/stores/requestSync";
import type { ProviderHint } from "../account/useProviderHint";
import { openConfirmSheet, openListSheet } from "../sheets/sheetRequests";
import { type BindingHost, fetchSources, handleBind, offeredSources, setDefaultSource } from "./binding";

const { t } = i18n;

export const settingsHost: BindingHost = {
  screen: "setting/sync-option",
  async onBound(source) {
    // A data source that was bound again has new credentials, and possibly another folder, so it is synced again. Other
    // new sources do not replace the default.
    if (currentSource() && currentSource() !== source) return;
    await setDefaultSource(source);
    requestSync();
  },
};

const isBound = ({ value }: SyncOption) => ConfigService.getAllListConfig("dataSourceList").includes(value);
const boundSources = () => SyncOptions.filter((source) => isBound(source) && source.value !== "icloud");

async function choose(
  title: TextKey,
  target: string,
  sources: readonly Omit<SyncOption, "scoped">[],
  defaultValue = "",
  lackOf?: ProviderHint,
) {
  const list = sources.map(({ label, value }) => {
    const lack = lackOf?.(value);
    return { label, value, detail: lack && t(lack) };
  });
  return (await openListSheet({ title: t(title), list, target, defaultValue, height: 550, isDismiss: false }))
    ?.value;
}

/**
 * Lets the user choose the default data source. Returns undefined if nothing was chosen. `isRisky` means that some
 * books exist only on the previous drive.
 */
export async function chooseDefault(): Promise<{ source: string; isRisky: boolean } | undefined> {
  const sources = [{ label: "Please select", value: "" } as const, ...boundSources()];
  const source = await choose("Set default sync option", "setDefaultSyncOption", sources, currentSource());
  if (source === undefined) return undefined;
  const here = await BookUtil.getBookNameList();
  const isAnyAway = (await BookUtil.getBookList()).some((book) => !here.has(bookFileName(book)));
  return { source, isRisky: isAnyAway && !!source && !!currentSource() && source !== currentSource() };
}

export async function handleDefault(source: string): Promise<void> {
  SyncService.closeClients();
  if (!(await setDefaultSource(source))) return;
  toast.success(t("Setup successful"));
  syncChanges();
  if (!source || !isOn("isEnableVeldoSync") || (await isCloudEmpty().catch(() => true))) return;
  const text =
    "This data source already contains a library. If you need to merge local and cloud data, please turn off Veldo Sync and resync.";
  toast.plain(t(text), { duration: 10_000 });
}

export async function addSource(lackOf: ProviderHint): Promise<void> {
  const source = await choose(
    "Add data source",
    "addSyncOption",
    offeredSources.filter((offered) => !isBound(offered)),
    "",
    lackOf,
  );
  if (source) handleBind(settingsHost, source);
}

/** Removes the data source from this device; the files on the drive are kept. */
export async function removeSource(): Promise<void> {
  const source = await choose("Remove data source", "removeSyncOption", boundSources());
  if (!source || !(await openConfirmSheet(t("Confirm deletion"), "confirmRemoveSync"))) return;
  await unbindSource(source);
  SyncService.removeSyncUtil(source);
  toast.success(t("Removal successful"));
  fetchSources();
}

/** Turns Veldo Sync on or off on the server, and stores the state that the server has accepted. */
export async function switchVeldoSync(value: "yes" | "no"): Promise<void> {
  const { isAuthed, fetchUserInfo } = useManagerStore.getState();
  if (isAuthed && value === "no" && !(await confirmDeletion())) {
    ConfigService.setReaderConfig("isEnableVeldoSync", "yes");
    return;
  }
  if (!isAuthed) leadToLogin();
  const isDone = await (isAuthed && tellServer(value));
  ConfigService.setReaderConfig("isEnableVeldoSync", isDone === (value === "yes") ? "yes" : "no");
  if (isAuthed) await fetchUserInfo();
  if (isDone) toast.success(t("Setup successful"));
}

function confirmDeletion(): Promise<boolean> {
  const text =
    "Your reading progress, notes, highlights, bookmarks, and other data will be deleted from our cloud. Anything that is not on one of your devices will be lost.";
  return openConfirmSheet(t("Turn off Veldo Sync?"), "confirmVeldoSyncOff", 320, t(text));
}
