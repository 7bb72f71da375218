// Gives a book the cover of its copy. The user's newer choice counts, also that for no cover. A cover that came with the
// book only fills a gap.
//
// The choice can be here before its picture, which may still be on another device, or on the drive under the copy's key.
// Whoever has it hands it on: here, or in `syncCovers.ts`.

import { files } from "@/device/storage/files";
import { COVER_CHOICES } from "@/kit/sync/coverTasks";
import { bookKeyOf } from "@/kit/sync/fileTasks";
import type { Joins } from "@/kit/sync/joinedBooks";
import { markPending } from "../sync/pendingOnDrive";
import { choiceOf, hasChosenCover, isCoverChanging } from "./coverChoices";
import { coverFolder, entriesOf } from "./libraryFolders";
import { isNewer, takeOver } from "./movedSetting";

export async function moveCovers(moves: Joins): Promise<void> {
  for (const [from, into] of moves) {
    const choice = choiceOf(from);
    if (!choice || !isNewer(COVER_CHOICES, from, into)) continue;
    markPending("cover", [into]);
    takeOver(COVER_CHOICES, from, into, { ...choice, name: choice.name.replace(from, into) });
  }
  const covers = new Map((await entriesOf(coverFolder)).map(({ name }) => [bookKeyOf(name) ?? "", name]));
  const pathOf = (name: string) => files.join(coverFolder, name);
  const found = [...moves].flatMap(([from, into]) => {
    const name = covers.get(from);
    // What the user is picking right now moves the next time.
    return name && !isCoverChanging(from) && !isCoverChanging(into) ? [{ from, into, name }] : [];
  });
  const spare = new Set(found.map(({ name }) => name));
  for (const { into, name } of found) {
    const chosen = (await isAwaited(pathOf(name), into)) && choiceOf(into)?.name;
    if (!chosen || isCoverChanging(into)) continue;
    markPending("cover", [into]);
    await files.copy(pathOf(name), pathOf(chosen));
    const old = covers.get(into);
    if (old && old !== chosen) spare.add(old);
    covers.set(into, chosen);
  }
  const renamed = found.flatMap(({ from, into, name }) => {
    // What the user has picked for the copy meanwhile moves the next time, too.
    if (isCoverChanging(from) || (choiceOf(from) && isNewer(COVER_CHOICES, from, into))) {
      spare.delete(name);
      return [];
    }
    if (covers.has(into) || choiceOf(into)?.name === "") return [];
    const target = name.replace(from, into);
    covers.set(into, target);
    spare.delete(name);
    return [{ from: pathOf(name), to: pathOf(target) }];
  });
  if (spare.size > 0) await files.removeAll([...spare].map(pathOf));
  if (renamed.length > 0) await files.moveAll(renamed);
}

/** Whether this is the picture that was chosen for the book, and that this device lacks under the book's key. */
async function isAwaited(path: string, key: string): Promise<boolean> {
  if (await hasChosenCover(key)) return false;
  const { md5 } = await files.info(path, { md5: true });
  return md5 === choiceOf(key)?.md5;
}
