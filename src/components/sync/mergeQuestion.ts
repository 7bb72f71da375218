// Asks for consent before this device's library is merged with the account's. The sync waits for it.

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
} as const;

let asking: Promise<void> | null = null;

/** Resolves when the user has answered. During reading, an automatic sync does not ask; the next sync does. */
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
  // The user may have signed out meanwhile, and the answer must not apply to the next account.
  if (!useManagerStore.getState().isAuthed) return;
  setMergeAnswer(isWanted ? "yes" : "no");
  if (isWanted) requestSync();
  else toast.plain(t(mergeTexts.refused), { duration: 6_000 });
}
