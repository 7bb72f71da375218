// Runs a backup, a restore or the clearing of data: one at a time, never during a sync, with its progress in one toast.

import { i18n } from "@/locales/i18n";
import type { TextKey } from "@/locales/textKey";
import { ownReason } from "../explainFailure";
import { withLibraryLock } from "../libraryLock";
import { toast } from "../toast";

/** The folders in a backup, besides "config". */
export const backedUpFolders = ["book", "cover", "background", "font"] as const;

interface Task {
  /** The toast's id. */
  id: string;
  /** For the log. */
  name: string;
  /** Shown while it runs, and while it waits for a sync to end. */
  text: string;
}

let isRunning = false;

/** Returns false if it has failed or another task is running; the user has been told. */
export async function runTask({ id, name, text }: Task, work: () => Promise<void>): Promise<boolean> {
  if (isRunning) {
    toast.plain(i18n.t("Please wait..."), { id: "busy" });
    return false;
  }
  isRunning = true;
  toast.loading(text, { id });
  try {
    await withLibraryLock(work);
    return true;
  } catch (error) {
    console.error(`${name} error:`, error);
    toast.error(i18n.t(ownReason(error, "Operation failed")), { id });
    return false;
  } finally {
    isRunning = false;
  }
}

export const withPercent = (text: TextKey, percent: number): string =>
  `${i18n.t(text)} (${Math.round(percent)}%)`;
