// Asks whether this device's library may be merged with that of the account. The sync waits for a yes.

import { i18n } from "@/locales/i18n";
import { currentReader } from "@/services/library/currentReader";
import { setMergeAnswer } from "@/services/sync/mergeConsent";
import { toast } from "@/services/toast";
import { useManagerStore } from "@/stores/managerStore";
import { requestSync } from "@/stores/requestSync";
import { openConfirmSheet, openWhenFree } from "../sheets/sheetRequests";

export const mergeTexts = {
  title: "Add this device's library to your account?",
  text: 'It has not been synced with your account and data source before. If you confirm, its books and those of your account come together on all your devices. To see only your account\'s books here, use "Clear all data" in the settings first.',
  refused: "Nothing is synced until you agree. The sync button asks you again.",
};

let asking: Promise<void> | null = null;

/** Answers when the user has. A sync that comes by itself does not disturb the reading: the next one asks. */
export function askToMerge(): Promise<void> {
  if (useManagerStore.getState().autoRefreshing && currentReader()) return Promise.resolve();
  asking ??= new Promise<void>((resolve) => openWhenFree(() => resolve(ask()))).finally(() => {
    asking = null;
  });
  return asking;
}

async function ask(): Promise<void> {
  const { t } = i18n;
  const isWanted = await openConfirmSheet(t(mergeTexts.title), "confirmMerge", 340, t(mergeTexts.text));
  // The session may have ended meanwhile, and the answer was not meant for the next account.
  if (!useManagerStore.getState().isAuthed) return;
  setMergeAnswer(isWanted ? "yes" : "no");
  if (isWanted) requestSync();
  else toast.plain(t(mergeTexts.refused), { duration: 6_000 });
}
