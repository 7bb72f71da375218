// Choosing, adding and removing data sources, and switching Veldo Sync, on the page of the sync options.

import { ConfigService } from "@/kit/settings/configService";
import { isOn } from "@/kit/settings/setting";
import { type SyncOption, SyncOptions } from "@/kit/sync/syncOptions";
import { i18n } from "@/locales/i18n";
import { leadToLogin } from "@/services/account/session";
import { BookUtil } from "@/services/library/bookUtil";
import { bookFileName } from "@/services/library/libraryFolders";
import { unbindSource } from "@/services/sync/cloudToken";
import { markFilesDue } from "@/services/sync/syncLibrary";
import { isCloudEmpty, SyncService } from "@/services/sync/syncService";
import { resetVeldoSync, tellServer } from "@/services/sync/veldoSync";
import { toast } from "@/services/toast";
import { useManagerStore } from "@/stores/managerStore";
import { openConfirmSheet, openListSheet } from "../sheets/sheetRequests";
import { type BindingHost, fetchSources, handleBind, offeredSources } from "./binding";
import { currentSource } from "./syncMessages";

const { t } = i18n;

export const settingsHost: BindingHost = {
  screen: "setting/sync-option",
  onBound(source) {
    if (!currentSource()) void setDefault(source);
  },
};

const isBound = ({ value }: SyncOption) => ConfigService.getAllListConfig("dataSourceList").includes(value);
const boundSources = () => SyncOptions.filter((source) => isBound(source) && source.value !== "icloud");

async function choose(
  title: string,
  target: string,
  sources: readonly Omit<SyncOption, "scoped">[],
  defaultValue = "",
) {
  const list = sources.map(({ label, value }) => ({ label, value }));
  return (await openListSheet({ title: t(title), list, target, defaultValue, height: 550, isDismiss: false }))
    ?.value;
}

/** Undefined when the user chose nothing. `isRisky`: some books are only on the drive that would be left. */
export async function chooseDefault(): Promise<{ source: string; isRisky: boolean } | undefined> {
  const sources = [{ label: "Please select", value: "" }, ...boundSources()];
  const source = await choose("Set default sync option", "setDefaultSyncOption", sources, currentSource());
  if (source === undefined) return undefined;
  const here = await BookUtil.getBookNameList();
  const isAnyAway = (await BookUtil.getBookList()).some((book) => !here.has(bookFileName(book)));
  return { source, isRisky: isAnyAway && !!source && !!currentSource() && source !== currentSource() };
}

export async function handleDefault(source: string): Promise<void> {
  SyncService.closeClients();
  if (!(await setDefault(source))) return;
  toast.success(t("Setup successful"));
  if (!source || !isOn("isEnableVeldoSync") || (await isCloudEmpty().catch(() => true))) return;
  const text =
    "This data source already contains a library. If you need to merge local and cloud data, please turn off Veldo Sync and resync.";
  toast.plain(t(text), { duration: 10_000 });
}

/** False when the account server did not follow; it has said why. */
async function setDefault(source: string): Promise<boolean> {
  ConfigService.setItem("defaultSyncOption", source);
  markFilesDue();
  fetchSources();
  return !isOn("isEnableVeldoSync") || resetVeldoSync();
}

export async function addSource(): Promise<void> {
  const source = await choose(
    "Add data source",
    "addSyncOption",
    offeredSources.filter((offered) => !isBound(offered)),
  );
  if (source) handleBind(settingsHost, source);
}

/** From this device only: nothing is deleted on the drive. */
export async function removeSource(): Promise<void> {
  const source = await choose("Remove data source", "removeSyncOption", boundSources());
  if (!source || !(await openConfirmSheet(t("Confirm deletion"), "confirmRemoveSync"))) return;
  const wasDefault = await unbindSource(source);
  SyncService.removeSyncUtil(source);
  if (wasDefault && isOn("isEnableVeldoSync")) void resetVeldoSync();
  toast.success(t("Removal successful"));
  fetchSources();
}

/** The setting ends as the server has it. */
export async function switchVeldoSync(value: "yes" | "no"): Promise<void> {
  const { isAuthed, fetchUserInfo } = useManagerStore.getState();
  if (!isAuthed) leadToLogin();
  const isDone = await (isAuthed && tellServer(value));
  ConfigService.setReaderConfig("isEnableVeldoSync", isDone === (value === "yes") ? "yes" : "no");
  if (isAuthed) await fetchUserInfo();
  if (isDone) toast.success(t("Setup successful"));
}
