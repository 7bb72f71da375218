// Builds the journal after a restore or after "Reset sync records". Everything that these put in place counts as
// created again at that moment, so it wins over all older deletions, in whatever order the devices sync.

import type { SyncRecord } from "../settings/configService";
import { addressOf } from "./configDocument";
import { isLiving, isSameEntry, isTable, type Journal, kindOf, timeAfter } from "./journal";

/** Wins over all deletions until now, also over a known one by a device whose clock is fast. */
function madeAnew(time: number, before: SyncRecord | undefined, now: number): SyncRecord {
  return { operation: "update", time, revives: timeAfter(before, now) };
}

/** Makes everything on this device the newest version. What was deleted here stays deleted. */
export function journalOfReset(before: Journal, present: ReadonlySet<string>, now: number): Journal {
  const journal: Journal = new Map();
  for (const key of present) {
    const known = before.get(key);
    const entry = madeAnew(timeAfter(known, now), known, now);
    journal.set(key, { ...entry, shares: known?.shares, apart: known?.apart });
  }
  for (const [key, entry] of before) {
    if (!present.has(key) && (!isLiving(entry) || isStamp(key))) journal.set(key, entry);
  }
  return journal;
}

export interface Restored {
  /** The backup's own journal; empty when it has none. */
  archived: Journal;
  /** The journal keys of all that the backup contains. */
  present: ReadonlySet<string>;
  /** Whether the backup has replaced the table or the settings item that a journal key belongs to. */
  isReplaced: (journalKey: string) => boolean;
}

/**
 * What the restore has changed on this device counts as edited now. What it has not changed, and what this device did
 * not have before, keeps the time of its last edit, so that an old backup on a new phone does not overwrite newer
 * edits.
 */
export function journalOfRestore(before: Journal, restored: Restored, now: number): Journal {
  const { archived, present, isReplaced } = restored;
  const journal: Journal = new Map();
  for (const key of present) {
    const [known, saved] = [before.get(key), archived.get(key)];
    const isChanged = known && !isSameEntry(known, saved);
    const entry = madeAnew(isChanged ? timeAfter(known, now) : saved?.time || 0, known, now);
    journal.set(key, { ...entry, apart: saved?.apart });
  }
  for (const [key, entry] of before) {
    if (present.has(key)) continue;
    if (!isReplaced(key) || !isLiving(entry)) journal.set(key, entry);
    else if (isGroup(key))
      journal.set(key, { ...madeAnew(timeAfter(entry, now), entry, now), operation: "delete" });
    // Other things that were created after the backup come back from the cloud.
  }
  return journal;
}

const isStamp = (journalKey: string) => addressOf(journalKey)?.item === "cloudSyncTime";

/** Shelves and collections that are missing in the backup are deleted by a restore; their books are not. */
function isGroup(journalKey: string): boolean {
  const kind = kindOf(journalKey);
  if (!kind || isTable(kind)) return false;
  return ["shelfList", "bookCollection"].includes(addressOf(journalKey)?.item ?? "");
}
