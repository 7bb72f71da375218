// Plans which covers are uploaded, downloaded and deleted. Covers have no journal entries. Once the user has picked or
// deleted one, the settings item "bookCovers" names the book's file, and the newest choice of all devices wins. Covers
// that came with the book are the same on all devices: if two differ, the smaller one is an incomplete transfer.

import type { ListedFile } from "../drives/syncUtil";
import { revives } from "./compareJournals";
import { type ConfigDocument, journalKeyOf, type SettingAddress } from "./configDocument";
import { bookKeyOf, type FileTask, type Listings } from "./fileTasks";
import { isLiving, isPlainObject, type Journal } from "./journal";

export const COVER_CHOICES = "bookCovers";

export interface CoverChoice {
  /** Empty when the user has deleted the cover. */
  name: string;
  size: number;
  md5: string;
}

export interface CoverState {
  /** The keys of all books. Covers of others are left alone. */
  books: ReadonlySet<string>;
  choices: Readonly<Record<string, CoverChoice>>;
  /**
   * Books whose choice is so new that sizes prove nothing, with whether this device has the chosen file, judged by its
   * checksum.
   */
  fresh: ReadonlyMap<string, boolean>;
  /** False for drives that allow few requests: then only covers that replace others are downloaded. */
  mayDownload: boolean;
}

/**
 * In the journals, "no cover" is an edit like any other choice. But a cover that a restore or a reset has put in place
 * survives its older removal, as a deleted record would: its entry gets the later time. `seen` is this device's journal
 * as it is stored.
 */
export function reviveCovers(
  document: ConfigDocument,
  choiceHere: (address: SettingAddress) => unknown,
  { seen, own, theirs }: { seen: Journal; own: Journal; theirs: Journal },
): void {
  for (const address of document.addresses([COVER_CHOICES])) {
    const key = journalKeyOf(address);
    const here = { journal: own, entry: seen.get(key), choice: choiceHere(address) };
    const there = { journal: theirs, entry: theirs.get(key), choice: document.valueAt(address) };
    for (const [kept, removed] of [
      [here, there],
      [there, here],
    ] as const) {
      const [{ entry }, { entry: removal }] = [kept, removed];
      if (!entry || !removal || !isLiving(entry) || !isLiving(removal) || !revives(entry, removal)) continue;
      if (hasName(kept.choice) && !hasName(removed.choice))
        kept.journal.set(key, { ...entry, time: Math.max(entry.time, removal.time + 1) });
    }
  }
}

const hasName = (choice: unknown) => isPlainObject(choice) && !!choice.name;

interface Sides {
  local: ListedFile[];
  cloud: ListedFile[];
}

export function syncCovers({ local, cloud }: Listings, state: CoverState): FileTask[] {
  const tellsNoSizes = cloud.length > 1 && cloud.every(({ size }) => size === 0);
  const byBook = new Map<string, Sides>();
  for (const [side, listing] of Object.entries({ local, cloud })) {
    for (const file of listing) {
      const key = bookKeyOf(file.name) ?? "";
      if (!state.books.has(key)) continue;
      const sides = byBook.get(key) ?? { local: [], cloud: [] };
      byBook.set(key, sides);
      sides[side === "local" ? "local" : "cloud"].push(file);
    }
  }
  return [...byBook].flatMap(([key, sides]) => {
    const choice = state.choices[key];
    const task = choice
      ? taskOfChoice(key, choice, sides, state, tellsNoSizes)
      : taskOfOriginal(sides, state, tellsNoSizes);
    return task ?? [];
  });
}

const task = (
  direction: FileTask["direction"],
  { name, size }: ListedFile,
  { local, cloud }: Sides,
): FileTask => {
  const others = (files: ListedFile[]) => files.map((file) => file.name).filter((other) => other !== name);
  return { folder: "cover", name, size, direction, replaces: { local: others(local), cloud: others(cloud) } };
};

function taskOfChoice(
  key: string,
  choice: CoverChoice,
  sides: Sides,
  state: CoverState,
  tellsNoSizes: boolean,
): FileTask | undefined {
  const { local, cloud } = sides;
  const { fresh, mayDownload } = state;
  const isChosen = ({ name, size }: ListedFile) => name === choice.name && size === choice.size;
  if (!choice.name) return task("none", { name: key, size: 0 }, sides);
  const isHere = fresh.get(key) ?? local.some(isChosen);
  const isThere = cloud.some((file) => isChosen(tellsNoSizes ? { ...file, size: choice.size } : file));
  if (isHere && (!isThere || fresh.has(key))) return task("up", choice, sides);
  if (isThere && !isHere) return mayDownload || local.length > 0 ? task("down", choice, sides) : undefined;
  // Neither side has the chosen file. Until another device uploads it, the previous cover is shown everywhere: that
  // device may have deleted it together with the book, which then came back.
  if (!isHere)
    return local.length === 0 || cloud.length === 0 ? taskOfOriginal(sides, state, tellsNoSizes) : undefined;
  return local.length + cloud.length > 2 ? task("none", choice, sides) : undefined;
}

function taskOfOriginal({ local, cloud }: Sides, { mayDownload }: CoverState, tellsNoSizes: boolean) {
  const [ours] = local.filter(({ size }) => size > 0);
  const theirs = cloud.find(({ name }) => name === ours?.name) ?? cloud[0];
  const isWhole = theirs && (theirs.size > 0 || tellsNoSizes);
  const none: Sides = { local: [], cloud: [] };
  if (!ours) return isWhole && mayDownload ? task("down", theirs, none) : undefined;
  if (!isWhole) return task("up", ours, none);
  // Another app has replaced it with a picture of another type.
  if (theirs.name !== ours.name) return task("down", theirs, { local, cloud: [] });
  if (tellsNoSizes || theirs.size === ours.size) return undefined;
  return task(ours.size > theirs.size ? "up" : "down", ours.size > theirs.size ? ours : theirs, none);
}
