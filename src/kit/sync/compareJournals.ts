// Compares two journals and decides for each key which side wins. All apps that share a drive must decide alike.

import type { SyncRecord } from "../settings/configService";
import { inSlices } from "../util/inSlices";
import { addressOf, isMerged } from "./configDocument";
import { isPlainObject, isTable, type Journal, type JournalKind, journalKinds, kindOf } from "./journal";

/** The side that wins when one has changed what the other had deleted before. */
export type ConflictMode = "cloud" | "local";

/** "save", "update" and "delete" take the cloud's change. */
export type Outcome = "save" | "update" | "delete" | "upload";

export interface Decision {
  outcome?: Outcome;
  isConflict?: true;
}

/** Journal keys by kind and outcome; a conflict stands under its outcome too. */
export type CompareResult = Record<JournalKind, Record<Outcome | "conflict", string[]>>;

/** What a device tells the others at each of its syncs. */
export interface SyncStamp {
  time: number;
  conflictMode: ConflictMode;
  /** The drive has had all book files that the device had at this time. Missing from older versions of the app. */
  filesSent?: number;
}

export function decide(
  kind: JournalKind,
  local: SyncRecord | undefined,
  cloud: SyncRecord | undefined,
  mode: ConflictMode,
): Decision {
  if (!cloud) return { outcome: "upload" };
  if (!local) return { outcome: isTable(kind) ? "save" : "update" };
  if (local.time === cloud.time) return {};
  const byTime = (ifOlder: Decision, ifNewer: Decision) =>
    local.time < cloud.time ? ifOlder : local.time > cloud.time ? ifNewer : {};
  const upload: Decision = { outcome: "upload" };
  if (kind === "readerConfig" || kind === "listConfig") return byTime({ outcome: "update" }, upload);

  const conflict = (outcome: Outcome): Decision => ({
    outcome: mode === "cloud" ? outcome : "upload",
    isConflict: true,
  });
  switch (`${local.operation} ${cloud.operation}`) {
    case "update update":
      return byTime({ outcome: "update" }, upload);
    case "delete update":
      return revives(cloud, local) ? { outcome: "save" } : byTime(conflict("save"), upload);
    case "update delete":
      return revives(local, cloud) ? upload : byTime({ outcome: "delete" }, conflict("delete"));
    case "delete delete":
      // Pass the later time on: another device may have an edit from between the two deletions.
      return byTime({ outcome: "delete" }, {});
    case "update save":
    case "delete save":
      return isTable(kind) ? upload : {};
    case "save update":
      return isTable(kind) ? { outcome: "update" } : {};
    case "save delete":
      return isTable(kind) ? { outcome: "delete" } : {};
    default:
      return {};
  }
}

const DAY = 86_400_000;

/**
 * Whether an entry was created again after this deletion, or its device did not know of that. Then it wins, even if its
 * text is older. Deletions by older versions do not tell what their device knew, and clocks can be wrong by hours: they
 * count if they are a day later.
 */
export function revives({ revives }: SyncRecord, deletion: SyncRecord): boolean {
  if (revives === undefined) return false;
  if (revives >= deletion.time) return true;
  return deletion.revives === undefined ? revives + DAY > deletion.time : revives > deletion.revives;
}

/** Leaves out lists, shelves and collections, which are merged instead (`syncLists.ts`). */
export async function compareAll(local: Journal, cloud: Journal, mode: ConflictMode): Promise<CompareResult> {
  const none = () => ({ save: [], update: [], delete: [], upload: [], conflict: [] });
  const result: CompareResult = {
    books: none(),
    notes: none(),
    bookmarks: none(),
    plugins: none(),
    words: none(),
    readerConfig: none(),
    listConfig: none(),
    objectConfig: none(),
    mapConfig: none(),
  };
  const visit = (key: string) => {
    const kind = kindOf(key);
    if (!kind || isMerged(addressOf(key))) return;
    const { outcome, isConflict } = decide(kind, local.get(key), cloud.get(key), mode);
    if (outcome) result[kind][outcome].push(key);
    if (isConflict) result[kind].conflict.push(key);
  };
  await inSlices(local.keys(), visit);
  await inSlices(cloud.keys(), (key) => local.has(key) || visit(key));
  return result;
}

export const timeOfStamp = (stamp: unknown): number => (isPlainObject(stamp) && Number(stamp.time)) || 0;

/** With "Keep local data", a device lets the cloud win once after another device has won conflicts. */
export function modeOfKeeper(ownStamp: unknown, otherStamps: readonly unknown[]): ConflictMode {
  const hasWon = (stamp: unknown) =>
    isPlainObject(stamp) && stamp.conflictMode === "local" && timeOfStamp(stamp) > timeOfStamp(ownStamp);
  return otherStamps.some(hasWon) ? "cloud" : "local";
}

export function stampOf(result: CompareResult, mode: ConflictMode, time: number): SyncStamp {
  const hasConflict = journalKinds.some((kind) => result[kind].conflict.length > 0);
  return { time, conflictMode: hasConflict ? mode : "cloud" };
}
