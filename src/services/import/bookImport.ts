// Makes a book of the library out of a file. The record comes last: without it there is no book, and with it the book
// is whole.

import { engineErrorTexts } from "@engine/protocol";
import { DeviceError } from "@/device/deviceError";
import { pdfPages } from "@/device/pages/pdfPages";
import { archives } from "@/device/storage/archives";
import { cacheDirectory, files } from "@/device/storage/files";
import { supportedFormats } from "@/kit/library/supportedFormats";
import { isInTrash, takeFromTrash } from "@/kit/library/trash";
import { createKey } from "@/kit/records/recordKey";
import { Book } from "@/kit/records/records";
import { ConfigService } from "@/kit/settings/configService";
import { comicPagesOf } from "@/kit/text/comicPages";
import { arrayBufferToBase64 } from "@/kit/util/base64";
import { getMimeType } from "@/kit/util/mimeTypes";
import { BookUtil } from "../library/bookUtil";
import { CoverUtil } from "../library/coverUtil";
import { DatabaseService } from "../records/databaseService";

export interface ImportedFile {
  bookName: string;
  extension: string;
  md5: string;
  size: number;
  path: string;
}

/** What was found out about a book. Nothing of it is trusted to be there, or to be of the right kind. */
export type FoundFields = Partial<Record<keyof Book, unknown>>;

type Examined =
  | { kind: "new" }
  /** The library had lost this file. */
  | { kind: "restored" }
  | { kind: "untrashed"; book: Book }
  /** A text key, and what it is about. */
  | { kind: "refused"; problem: string; name: string };

/** A larger PDF is not copied for the engine. */
const LARGEST_PDF = 314_572_800;
const formats: readonly string[] = supportedFormats;
const isSupported = (extension: string): boolean => formats.includes(extension.toLowerCase());

/** The text key of what to tell people when a file could not be taken. */
export function importProblem(error: unknown, usual = "Import failed"): string {
  return error instanceof DeviceError && error.code === "full" ? error.message : usual;
}

/** Whether a file is a new book. That of a book in the trash brings the book back. */
export async function examineFile({ bookName, extension, md5, path }: ImportedFile): Promise<Examined> {
  // The whole name: of many files, "mp3" would leave open which one.
  if (!isSupported(extension)) return { kind: "refused", problem: "Unsupported format", name: bookName };
  const known = md5 ? await BookUtil.getBookByMd5(md5) : null;
  if (!known) return { kind: "new" };
  const isHere = await BookUtil.isBookOffline(known);
  if (!isHere) await BookUtil.saveBook(known.key, path, known.format);
  if (isInTrash(known.key)) {
    takeFromTrash(known.key);
    putFirst(known.key);
    return { kind: "untrashed", book: known };
  }
  return isHere
    ? { kind: "refused", problem: "This book already exists", name: known.name }
    : { kind: "restored" };
}

/** As one that has just come. */
function putFirst(key: string): void {
  ConfigService.setListConfig(key, "recentAdd");
  ConfigService.setListConfig(key, "recentBooks");
}

export function needsEngine({ extension, size }: ImportedFile): boolean {
  const format = extension.toLowerCase();
  return format !== "cbz" && !(format === "pdf" && size > LARGEST_PDF);
}

/** Of a book that the engine does not get: the first page of a PDF, the first picture of a comic. */
export async function readFirstPage({ extension, path }: ImportedFile): Promise<FoundFields> {
  const picture = extension.toLowerCase() === "cbz" ? await firstPicture(path) : await firstPdfPage(path);
  if (!picture) return {};
  const data = arrayBufferToBase64(await files.readBytes(picture));
  await files.remove(picture);
  return { cover: `data:${getMimeType(typeOf(picture))};base64,${data}` };
}

const typeOf = (name: string) => name.slice(name.lastIndexOf(".") + 1).toLowerCase();

async function firstPicture(comic: string): Promise<string | undefined> {
  const pages = comicPagesOf(await archives.list(comic));
  if (!pages.length) throw new Error(engineErrorTexts.noPictures);
  // Few systems show that kind.
  const first = pages.find(({ name }) => typeOf(name) !== "heic");
  if (!first) return undefined;
  const picture = files.join(cacheDirectory, "temp", `${createKey()}.${typeOf(first.name)}`);
  // One damaged picture does not keep a comic out of the library.
  const [written] = await archives.extractAll(comic, [{ name: first.name, to: picture }]);
  return written && picture;
}

/** A protected file is taken in without a cover. */
function firstPdfPage(path: string): Promise<string | undefined> {
  return pdfPages.render(path, 0).catch((error) => void console.warn("The PDF gets no cover", error));
}

/** The record of a file. What the app knows of the file itself holds over what was found in it. */
export function bookOf(file: ImportedFile, found: FoundFields): Book {
  const text = (field: keyof Book): string => {
    const value = found[field];
    return typeof value === "string" ? value : "";
  };
  const format = isSupported(text("format")) ? text("format") : file.extension;
  return new Book(
    createKey(),
    text("name") || file.bookName.replace(/\.[^./]+$/, ""),
    text("author"),
    text("description"),
    file.md5,
    "",
    format.toUpperCase(),
    text("publisher"),
    file.size,
    Number(found.page) || 0,
    file.path,
    text("charset"),
    text("published"),
    text("modified"),
    text("identifier"),
    text("language"),
    text("subject"),
    text("rights"),
    text("isbn"),
    text("layout"),
  );
}

/** Takes a book in whole, or leaves nothing of it. `isWanted` is asked at the last moment; false when it was not. */
export async function saveImportedBook(
  book: Book,
  path: string,
  cover: string,
  isWanted: () => boolean,
): Promise<boolean> {
  let isSaved = false;
  let coverName = "";
  try {
    await BookUtil.saveBook(book.key, path, book.format);
    coverName = await CoverUtil.writeCover(book.key, cover);
    if (!isWanted()) return false;
    isSaved = await DatabaseService.saveRecord(book, "books");
    if (!isSaved) throw new Error("Import failed");
  } finally {
    if (!isSaved) {
      await BookUtil.deleteOfflineBook(book.key);
      if (coverName) await CoverUtil.deleteOfflineCover(book.key);
    }
  }
  putFirst(book.key);
  return true;
}

/** What does not reach the drive now goes with the next sync. The cover first, as there. */
export async function uploadImportedBook({ key, format }: Book): Promise<boolean> {
  try {
    await CoverUtil.uploadCover(key);
    return await BookUtil.uploadBook(key, format);
  } catch (error) {
    console.error("The new book did not reach the drive", error);
    return false;
  }
}
