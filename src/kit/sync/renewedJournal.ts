// The journal after a restore or a reset. What such a step puts in place counts as made anew at that moment: it wins
// over every older deletion, in whatever order the devices sync.

import type { SyncRecord } from "../settings/configService";
import { addressOf } from "./configDocument";
import { isLiving, isSameEntry, isTable, type Journal, kindOf } from "./journal";

/** A renewed entry revives all that was deleted until now, also by a device whose clock was fast. */
function madeAnew(time: number, before: SyncRecord | undefined, now: number): SyncRecord {
  return { operation: "update", time, revives: Math.max(now, before?.time || 0) };
}

/** Newer than any change that this device knows of. */
const timeAfter = (before: SyncRecord | undefined, now: number) => Math.max(now, (before?.time || 0) + 1);

/**
 * For a device whose data is right, whatever the others hold: all that is here becomes the newest there is. What was
 * deleted here stays deleted.
 */
export function journalOfReset(before: Journal, present: ReadonlySet<string>, now: number): Journal {
  const journal: Journal = new Map();
  for (const key of present) {
    const known = before.get(key);
    journal.set(key, madeAnew(timeAfter(known, now), known, now));
  }
  for (const [key, entry] of before) {
    if (!present.has(key) && (!isLiving(entry) || isStamp(key))) journal.set(key, entry);
  }
  return journal;
}

export interface Restored {
  /** The journal that came with the backup, if any. */
  archived: Journal;
  /** Journal keys of all that the backup has put in place. */
  present: ReadonlySet<string>;
  /** Whether the backup has replaced the table or the settings item that a journal key belongs to. */
  isReplaced: (journalKey: string) => boolean;
}

/**
 * What the restore has changed on this device is an edit of now. What it has left as it was, and what this device never
 * knew, keeps the time of its last edit: a new phone with an old backup must not undo what was written since.
 */
export function journalOfRestore(before: Journal, restored: Restored, now: number): Journal {
  const { archived, present, isReplaced } = restored;
  const journal: Journal = new Map();
  for (const key of present) {
    const [known, saved] = [before.get(key), archived.get(key)];
    const isChanged = known && !isSameEntry(known, saved);
    journal.set(key, madeAnew(isChanged ? timeAfter(known, now) : saved?.time || 0, known, now));
  }
  for (const [key, entry] of before) {
    if (present.has(key)) continue;
    if (!isReplaced(key) || !isLiving(entry)) journal.set(key, entry);
    else if (isGroup(key))
      journal.set(key, { ...madeAnew(timeAfter(entry, now), entry, now), operation: "delete" });
    // Anything else that was made since the backup comes back from the cloud.
  }
  return journal;
}

const isStamp = (journalKey: string) => addressOf(journalKey)?.item === "cloudSyncTime";

/** A shelf or a collection: one that the backup lacks is gone after the restore, and its books are not. */
function isGroup(journalKey: string): boolean {
  const kind = kindOf(journalKey);
  if (!kind || isTable(kind)) return false;
  return ["shelfList", "bookCollection"].includes(addressOf(journalKey)?.item ?? "");
}
