// What backup, restore and clearing have in common: one runs at a time, never beside a sync, and tells how it goes in
// one toast.

import { i18n } from "@/locales/i18n";
import { ownReason } from "../explainFailure";
import { withLibraryLock } from "../libraryLock";
import { toast } from "../toast";

/** The folders that a backup holds beside "config". */
export const backedUpFolders = ["book", "cover", "background", "font"] as const;

interface Task {
  /** Of its toast. */
  id: string;
  /** For the log. */
  name: string;
  /** Shown while it runs, and while it waits for a sync to end. */
  text: string;
}

let isRunning = false;

/** False when it has failed, or another one is running; the user has been told then. */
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

export const withPercent = (text: string, percent: number): string =>
  `${i18n.t(text)} (${Math.round(percent)}%)`;
