// The actions of the edit form. A cover that is picked or deleted is stored at once; all other fields are saved with
// "Confirm".

import { pickPicture } from "@/device/exchange/givenFiles";
import { saveToPhotos, shareFile } from "@/device/exchange/sharing";
import { cacheDirectory, files } from "@/device/storage/files";
import { createKey } from "@/kit/records/recordKey";
import type { Book } from "@/kit/records/records";
import { getMimeType } from "@/kit/util/mimeTypes";
import { i18n } from "@/locales/i18n";
import { AppConfig } from "@/services/appConfig";
import { CoverUtil } from "@/services/library/coverUtil";
import { currentJoins } from "@/services/library/currentJoins";
import { withSmallCover } from "@/services/library/smallCover";
import { DatabaseService } from "@/services/records/databaseService";
import { toast } from "@/services/toast";
import { useManagerStore } from "@/stores/managerStore";
import { redrawLibrary, refreshLibrary } from "@/stores/refreshLibrary";
import { type BookForm, editedBook } from "./bookForm";

/**
 * Lets the user pick an image, and passes the file's path to `save`. Returns false if none was picked or saving failed.
 */
export async function changeCover(id: string, save: (picture: string) => Promise<void>): Promise<boolean> {
  const picked = await pickPicture();
  if (!picked) return false;
  toast.loading(i18n.t("Modifying..."), { id });
  const folder = files.join(cacheDirectory, "temp", createKey());
  try {
    await withSmallCover(await picked.copyInto(folder), save);
    toast.success(i18n.t("Cover updated"), { id });
    return true;
  } catch (error) {
    console.error("The cover could not be changed", error);
    toast.error(i18n.t("Operation failed"), { id });
    return false;
  } finally {
    redrawLibrary();
    files.remove(folder).catch(console.error);
  }
}

export async function exportCover(key: string): Promise<void> {
  try {
    const cover = await CoverUtil.getCoverUri(key);
    if (!cover) {
      toast.error(i18n.t("No cover found"));
    } else if (AppConfig.distributionChannel === "play-store") {
      const mimeType = getMimeType(cover.slice(cover.lastIndexOf(".") + 1));
      await shareFile(cover, { title: i18n.t("Share this book"), mimeType });
    } else if (await saveToPhotos(cover)) {
      toast.success(i18n.t("Image successfully saved"));
    }
  } catch (error) {
    console.error("The cover could not be saved", error);
  }
}

/** Returns false if a cover could not be deleted. */
export async function deleteCover(key: string): Promise<boolean> {
  const isDeleted = await CoverUtil.deleteCover(key);
  if (isDeleted) toast.success(i18n.t("Cover deleted"));
  else toast.error(i18n.t("Deletion failed"));
  redrawLibrary();
  return isDeleted;
}

/** `shown` is the book that the form was opened with. Returns false if something failed. The user has been told why. */
export async function saveBookForm(shown: Book, form: BookForm): Promise<boolean> {
  const id = "save-metadata";
  const book = await bookInPlaceOf(shown);
  try {
    if (form.pendingCover) {
      toast.loading(i18n.t("Saving..."), { id });
      await savePendingCover(book.key, form.pendingCover);
    }
  } catch (error) {
    console.error("Failed to save cover from metadata", error);
    toast.error(i18n.t("Failed to save cover from metadata"), { id });
    return false;
  }
  const edited = editedBook(book, shown, form);
  if (edited) {
    if (!(await DatabaseService.updateRecord(edited, "books"))) {
      toast.error(i18n.t("Operation failed"), { id });
      return false;
    }
    // The user may have opened another book while the cover was being saved.
    const { currentBook, setCurrentBook } = useManagerStore.getState();
    if (currentBook.key === edited.key) setCurrentBook(edited);
  }
  await refreshLibrary(true);
  toast.success(i18n.t("Saved successfully"), { id });
  return true;
}

/** While the form was open, a sync may have changed its book, or joined it with a copy. */
async function bookInPlaceOf(book: Book): Promise<Book> {
  const record = await DatabaseService.getRecord(book.key, "books");
  if (record) return record;
  const into = (await currentJoins().catch(() => undefined))?.get(book.key);
  return (into && (await DatabaseService.getRecord(into, "books"))) || book;
}

async function savePendingCover(key: string, address: string): Promise<void> {
  const file = address.startsWith("data:")
    ? await CoverUtil.getImageUriFromBase64(address)
    : await downloadCover(address);
  if (!file) throw new Error("No picture in this address");
  await withSmallCover(file, (cover) => CoverUtil.saveCoverUri(key, cover)).finally(() => files.remove(file));
}

async function downloadCover(address: string): Promise<string> {
  const extension = /\/\/.*\/[^/]*\.([a-z\d]+)$/i.exec(address.replace(/[?#].*/, ""))?.[1] ?? "jpg";
  const file = files.join(cacheDirectory, "temp", `meta-cover-${Date.now()}.${extension}`);
  const { status } = await files.download(address, file);
  if (status !== 200) throw new Error(`The server answered ${status}`);
  return file;
}
