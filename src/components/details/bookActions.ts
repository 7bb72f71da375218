// The actions of the buttons in the details of a book or collection. A successful action closes the sheet.

import { collectionUtil } from "@/kit/library/collectionUtil";
import { removeCollectionToTrash } from "@/kit/library/removeCollectionToTrash";
import { isInTrash, moveToTrash } from "@/kit/library/trash";
import type { Book } from "@/kit/records/records";
import { ConfigService } from "@/kit/settings/configService";
import { i18n } from "@/locales/i18n";
import type { TextKey } from "@/locales/textKey";
import { BookUtil } from "@/services/library/bookUtil";
import { findRescue, rescueBook } from "@/services/library/rescueBook";
import { toast } from "@/services/toast";
import { useBookmarkStore } from "@/stores/bookmarkStore";
import { useManagerStore } from "@/stores/managerStore";
import { useNoteStore } from "@/stores/noteStore";
import { redrawLibrary, refreshLibrary } from "@/stores/refreshLibrary";
import { putOnShelf, takeFromShelf } from "@/stores/shelves";
import { closeSheet, openInputSheet } from "../sheets/sheetRequests";

/** The time in milliseconds after which the user is told that the drive has not answered. */
const DRIVE_TIMEOUT = 10_000;
const deletedLater: TextKey =
  "Deleted on this device. The data source still has a copy, which goes with the next sync.";

function finish(message: TextKey, id?: string): void {
  closeSheet();
  toast.success(i18n.t(message), { id });
}

/** The keys of a collection and its books. */
const withMembers = (key: string): string[] => [key, ...(collectionUtil.getCollection(key)?.books ?? [])];

/**
 * `isOn` is the state before the press, so true means that the pin is removed.
 */
export function togglePin(key: string, isOn: boolean): void {
  if (isOn) ConfigService.deleteListConfig(key, "topBooks");
  else ConfigService.setListConfig(key, "topBooks");
  redrawLibrary();
  finish(isOn ? "Cancel successful" : "Added successfully");
}

export function toggleFavorite(key: string, isOn: boolean): void {
  if (isOn) {
    // A collection can count as a favourite through its books, so these have to go as well or the
    // button would stay on. With books 1 and 2 and the favourites 2 and 9, only 9 is left. Adding
    // stores just the key itself.
    const unwanted = new Set(withMembers(key));
    const left = ConfigService.getAllListConfig("favoriteBooks").filter((each) => !unwanted.has(each));
    ConfigService.setAllListConfig(left, "favoriteBooks");
  } else {
    ConfigService.setListConfig(key, "favoriteBooks");
  }
  finish(isOn ? "Cancel successful" : "Added successfully");
}

export function addToShelf(shelf: string, keys: readonly string[]): void {
  putOnShelf(shelf, keys);
  finish("Addition successful");
}

export function removeFromCurrentShelf(key: string): void {
  takeFromShelf(useManagerStore.getState().currentShelfName, withMembers(key));
  finish("Removal successful");
}

export async function moveBookToTrash(key: string): Promise<void> {
  moveToTrash(key);
  // Takes the book out of the collections too, so that none of them lists a book that is in the
  // trash.
  collectionUtil.removeBooksFromAllCollections([key]);
  await refreshLibrary(true);
  finish("Deletion successful");
}

export async function moveCollectionToTrash(key: string): Promise<void> {
  removeCollectionToTrash(key);
  finish("Deletion successful");
  await refreshLibrary(true);
}

export async function removeFromTrash(key: string): Promise<void> {
  // Awaited first: if the rescue throws, the sheet stays open and no success is shown.
  await rescueBook(key);
  finish("Restore successfully");
  await refreshLibrary(true);
}

/** The sheet closes at once; the toast waits for the drive. */
export async function deleteBookForGood(book: Book): Promise<void> {
  const id = "clear";
  toast.loading(i18n.t("Clearing..."), { id });
  // Replaced by `resolve` at once, since a promise runs its executor synchronously. The deletion
  // below therefore already gets the function that settles `answer`.
  let onDrive: (areGone: boolean) => void = () => {};
  const answer = new Promise<boolean>((resolve) => {
    onDrive = resolve;
  });
  const mayBeRescued = isInTrash(book.key) ? await findRescue(book.key) : undefined;
  // The result concerns this device. The drive's part is reported separately through `onDrive`,
  // possibly much later.
  const isDeleted = await BookUtil.permenentDeleteBook(book, onDrive, mayBeRescued);
  await refreshLibrary();
  if (isDeleted) closeSheet();
  else toast.error(i18n.t("Deletion failed"), { id });
  // Done after a failure too, so the lists match whatever is stored now.
  await Promise.all([useNoteStore.getState().fetchNotes(), useBookmarkStore.getState().fetchBookmarks()]);
  if (!isDeleted) return;

  // A promise settles only once, so the first of the drive's answer and this timer decides. If the
  // drive says true after 12 seconds, the user has already been told that its copy goes later, and
  // the toast stays that way.
  const timer = setTimeout(() => onDrive(false), DRIVE_TIMEOUT);
  if (await answer) toast.success(i18n.t("Clear successfully"), { id });
  else toast.plain(i18n.t(deletedLater), { id, duration: 6_000 });
  clearTimeout(timer);
}

export async function dissolveCollection(key: string): Promise<void> {
  collectionUtil.dissolveCollection(key);
  finish("Deletion successful");
  await refreshLibrary();
}

/**
 * `name` is fixed when the form opens. It is both the starting value of the field and what the
 * input is compared with on confirming.
 */
export function handleEditCollection({ key, name }: Book): void {
  openInputSheet({
    title: i18n.t("Edit collection"),
    height: 400,
    inputs: [
      { type: "input", key: "collectionName", defaultValue: name, placeholder: i18n.t("Collection name") },
    ],
    async handleConfirm({ collectionName = "" }) {
      // A sync may have brought another name while the form was open.
      const isEdited = collectionName.trim() !== name.trim();
      // Returning here skips `finish`, so the form stays open for another try. A blank name is
      // reported as missing, any other refused one as taken. An unchanged name, even with spaces
      // around it, skips the update and counts as success.
      if (isEdited && !collectionUtil.updateCollection(key, collectionName)) {
        const problem = collectionName.trim()
          ? "Collection name already exists"
          : "Collection name is required";
        toast.error(i18n.t(problem), { id: "collectionName" });
        return;
      }
      await refreshLibrary();
      finish("Edition successful");
    },
  });
}
