// Messages shared by the sync and the maintenance actions.

import type { SyncUtil } from "@/kit/drives/syncUtil";
import { i18n } from "@/locales/i18n";
import type { OnProgress } from "@/services/sync/fileTransfers";
import { mayLibrarySync } from "@/services/sync/mergeConsent";
import { currentSource, sourceLabel } from "@/services/sync/sourceLabel";
import { SyncService } from "@/services/sync/syncService";
import { type ToastOptions, toast } from "@/services/toast";
import { TokenService } from "@/services/tokenService";
import { askToMerge } from "./mergeQuestion";

const PROGRESS_INTERVAL = 1_000;

/** Returns the default data source's drive, or null after telling the user why there is none. */
export async function usableDrive(options?: ToastOptions): Promise<SyncUtil | null> {
  if (currentSource() && !(await mayLibrarySync())) {
    toast.dismiss(options?.id ?? "");
    void askToMerge();
    return null;
  }
  const drive = currentSource() ? await SyncService.getSyncUtil() : null;
  if (drive?.type) return drive;
  const isBound = drive && (await TokenService.getToken(`${currentSource()}_token`));
  // The user has already been told that the account server could not decrypt the credentials.
  if (isBound) toast.dismiss(options?.id ?? "");
  else
    toast.error(i18n.t(drive ? "Cannot get sync config" : "Please add data source in the setting"), options);
  return null;
}

/** Shows the number of transferred files in a toast, updated at most once a second. */
export function progressToast(id: string, isVisible = () => true): OnProgress {
  let shownAt = 0;
  return (completed, total) => {
    if (Date.now() - shownAt < PROGRESS_INTERVAL) return;
    shownAt = Date.now();
    if (!isVisible()) return toast.dismiss(id);
    toast.loading(`${i18n.t("Start Transfering Data")} (${completed}/${total}) (${sourceLabel()})`, { id });
  };
}
