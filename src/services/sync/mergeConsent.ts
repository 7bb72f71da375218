// Asks before two libraries are merged: when this device's library belongs to another account, or has nothing in common
// with the one in the cloud. Until the user agrees, nothing is uploaded from this device.

import { databaseList } from "@/kit/records/databaseList";
import { ConfigService } from "@/kit/settings/configService";
import { isCreatedTwice, isLiving, type Journal, recordPrefix } from "@/kit/sync/journal";
import { registerExitAppCallback } from "../account/session";
import { currentAccount } from "../account/userInfo";
import { readKeys } from "../records/databaseService";

/** The account that this device's library was last synced with. It is kept after signing out. */
const ACCOUNT = "libraryAccount";
/** The user's answer for the present account and data source; absent until they were asked. */
const ANSWER = "mergeAnswer";

export class UnmetLibrary extends Error {}

export const isMergeRefused = (): boolean => ConfigService.getItem(ANSWER) === "no";

export const setMergeAnswer = (answer: "yes" | "no"): void => ConfigService.setItem(ANSWER, answer);

/** The user is asked again if it is needed. */
export const forgetMergeAnswer = (): void => ConfigService.removeItem(ANSWER);

registerExitAppCallback(forgetMergeAnswer);

/** False while the library belongs to another account, or the user has said no. */
export async function mayLibrarySync(): Promise<boolean> {
  const answer = ConfigService.getItem(ANSWER);
  if (answer) return answer === "yes";
  const account = ConfigService.getItem(ACCOUNT);
  return !account || account === (await currentAccount()) || isLibraryEmpty();
}

/**
 * Rejects when a sync would merge this device's library with an unmet one. Otherwise it is the account's from now on.
 */
export async function claimLibrary(own: Journal, theirs: Journal): Promise<void> {
  if (ConfigService.getItem(ANSWER) !== "yes" && areStrangers(own, theirs)) throw new UnmetLibrary();
  const account = await currentAccount();
  if (account) ConfigService.setItem(ACCOUNT, account);
}

/** Whether both have books, but none in common, not even deleted ones. */
function areStrangers(own: Journal, theirs: Journal): boolean {
  const isBook = (key: string) => key.startsWith(recordPrefix("books"));
  for (const [key, entry] of own) {
    const other = isBook(key) && theirs.get(key);
    if (other && !isCreatedTwice(entry, other)) return false;
  }
  const hasBooks = (journal: Journal) => [...journal].some(([key, entry]) => isBook(key) && isLiving(entry));
  return hasBooks(own) && hasBooks(theirs);
}

/** Ignores plugins: services that were set up are no library. */
async function isLibraryEmpty(): Promise<boolean> {
  for (const table of databaseList) {
    if (table !== "plugins" && (await readKeys(table))?.size !== 0) return false;
  }
  return true;
}
