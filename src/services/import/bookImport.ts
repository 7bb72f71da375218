// Adds a file to the library as a book. The record is written last: if the import fails or the app is killed, no
// incomplete book remains.

import { engineErrorTexts } from "@engine/protocol";
import { DeviceError } from "@/device/deviceError";
import { pdfPages } from "@/device/pages/pdfPages";
import { archives } from "@/device/storage/archives";
import { cacheDirectory, files } from "@/device/storage/files";
import { supportedFormats } from "@/kit/library/supportedFormats";
import { isInTrash } from "@/kit/library/trash";
import { createKey } from "@/kit/records/recordKey";
import { Book } from "@/kit/records/records";
import { ConfigService } from "@/kit/settings/configService";
import { withShortTexts } from "@/kit/text/bookTexts";
import { comicFields, comicInfoOf } from "@/kit/text/comicInfo";
import { comicPagesOf } from "@/kit/text/comicPages";
import { getMimeType } from "@/kit/util/mimeTypes";
import { parseXml, textIn } from "@/kit/util/xml";
import type { TextKey } from "@/locales/textKey";
import { ownReason } from "@/services/explainFailure";
import { jpegOfTiff } from "@/services/localServer/jpegOfTiff";
import { BookUtil } from "../library/bookUtil";
import { CoverUtil } from "../library/coverUtil";
import { bookPath } from "../library/libraryFolders";
import { rescueBook } from "../library/rescueBook";
import { smallCoverUrl } from "../library/smallCover";
import { DatabaseService, recordAddress } from "../records/databaseService";

export interface ImportedFile {
  bookName: string;
  extension: string;
  md5: string;
  size: number;
  path: string;
}

/** Metadata extracted from a book's file. It is untrusted: fields may be missing or have the wrong type. */
export type FoundFields = Partial<Record<keyof Book, unknown>>;

type Examined =
  | { kind: "new" }
  /** The book is in the library, but its file was missing and has now been restored. */
  | { kind: "restored" }
  | { kind: "untrashed"; book: Book }
  /** `name` is the file or book that the problem refers to. */
  | { kind: "refused"; problem: TextKey; name: string };

/** Bytes. With a line for each of a thousand pages it has a tenth. */
const LARGEST_COMIC_INFO = 1 << 20;
const MD5_OF_NOTHING = "d41d8cd98f00b204e9800998ecf8427e";

/** PDFs larger than this many bytes are not opened in the engine during the import. */
const MAX_ENGINE_PDF = 314_572_800;
const formats: readonly string[] = supportedFormats;
const isSupported = (extension: string): boolean => formats.includes(extension.toLowerCase());

/** Why an import failed. */
export function importProblem(error: unknown, usual: TextKey = "Import failed"): TextKey {
  return error instanceof DeviceError && error.code === "full" ? ownReason(error, usual) : usual;
}

/** Checks whether a file is a new book. If its book is in the trash, the book is restored. */
export async function examineFile({ bookName, extension, md5, path }: ImportedFile): Promise<Examined> {
  // Shows the whole file name, because an extension alone would not say which of many files was refused.
  if (!isSupported(extension)) return { kind: "refused", problem: "Unsupported format", name: bookName };
  if (md5 === MD5_OF_NOTHING) return { kind: "refused", problem: "This book is empty", name: bookName };
  const known = md5 ? await BookUtil.getBookByMd5(md5) : null;
  if (!known) return { kind: "new" };
  const isHere = await BookUtil.isBookOffline(known);
  if (!isHere) await BookUtil.saveBook(known.key, path, known.format);
  if (isInTrash(known.key)) {
    await rescueBook(known.key);
    listAsRecent(known.key);
    return { kind: "untrashed", book: known };
  }
  return isHere
    ? { kind: "refused", problem: "This book already exists", name: known.name }
    : { kind: "restored" };
}

/** Makes the book the first one of the lists "recently added" and "recently read". */
function listAsRecent(key: string): void {
  ConfigService.setListConfig(key, "recentAdd");
  ConfigService.setListConfig(key, "recentBooks");
}

export function needsEngine({ extension, size }: ImportedFile): boolean {
  const format = extension.toLowerCase();
  return format !== "cbz" && !(format === "pdf" && size > MAX_ENGINE_PDF);
}

/** Creates the cover of a book that is not opened in the engine: a PDF's first page or a comic's first image. */
export async function readFirstPage({ extension, path }: ImportedFile): Promise<FoundFields> {
  const isComic = extension.toLowerCase() === "cbz";
  const picture = isComic ? await firstPicture(path) : await firstPdfPage(path);
  const told = isComic ? await comicInfo(path) : {};
  if (!picture) return told;
  const bytes = await files.readBytes(picture);
  await files.remove(picture);
  const type = typeOf(picture);
  if (!/^tiff?$/.test(type))
    return { ...told, cover: await smallCoverUrl(bytes, getMimeType(type) ?? `image/${type}`) };
  try {
    return { ...told, cover: await smallCoverUrl(await jpegOfTiff(bytes), "image/jpeg") };
  } catch (error) {
    console.warn("The comic's first page can't be read", error);
    return told;
  }
}

async function comicInfo(comic: string): Promise<FoundFields> {
  const entry = comicInfoOf(await archives.list(comic));
  if (!entry || entry.size > LARGEST_COMIC_INFO) return {};
  const copy = files.join(cacheDirectory, "temp", `${createKey()}.xml`);
  try {
    await archives.extract(comic, entry.name, copy);
    const info = await parseXml(await files.readText(copy));
    const { title, ...rest } = comicFields((name) => textIn(info, name).trim());
    return withShortTexts({ ...rest, name: title });
  } catch (error) {
    console.warn("The comic's description can't be read", error);
    return {};
  } finally {
    await files.remove(copy);
  }
}

const typeOf = (name: string) => name.slice(name.lastIndexOf(".") + 1).toLowerCase();

async function firstPicture(comic: string): Promise<string | undefined> {
  const pages = comicPagesOf(await archives.list(comic));
  if (!pages.length) throw new Error(engineErrorTexts.noPictures);
  // Most systems cannot display HEIC images.
  const first = pages.find(({ name }) => typeOf(name) !== "heic");
  if (!first) return undefined;
  const picture = files.join(cacheDirectory, "temp", `${createKey()}.${typeOf(first.name)}`);
  // If the image is damaged, the comic is imported without a cover.
  const [written] = await archives.extractAll(comic, [{ name: first.name, to: picture }]);
  return written && picture;
}

/** Returns undefined if the page cannot be rendered, for example in a password-protected PDF. */
function firstPdfPage(path: string): Promise<string | undefined> {
  return pdfPages.render(path, 0).catch((error) => void console.warn("The PDF gets no cover", error));
}

/** Creates the record for an imported file. Size, path and MD5 come from the file, not from its metadata. */
export function bookOf(file: ImportedFile, found: FoundFields, key = createKey()): Book {
  const text = (field: keyof Book): string => {
    const value = found[field];
    return typeof value === "string" ? value : "";
  };
  const format = isSupported(text("format")) ? text("format") : file.extension;
  return new Book(
    key,
    // A Mac stores the accents of file names as separate signs.
    (text("name") || file.bookName.replace(/\.[^./]+$/, "")).normalize(),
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

/**
 * Saves file, cover and record, and removes them again if one of them fails. `isWanted` is called just before the
 * record is written; if it returns false, the import is cancelled, and so is the result.
 */
export async function saveImportedBook(
  book: Book,
  path: string,
  cover: string,
  isWanted: () => boolean,
): Promise<boolean> {
  let isSaved = false;
  let coverName = "";
  // A deleted book may have left its file. Nothing is journaled of a new key, which saves each new book a look.
  const isKnown = ConfigService.getSyncRecord(recordAddress("books", book.key)).operation !== "";
  const hasKeptFile = isKnown && (await files.info(bookPath(book))).exists;
  try {
    await BookUtil.saveBook(book.key, path, book.format);
    coverName = await CoverUtil.writeCover(book.key, cover);
    if (!isWanted()) return false;
    isSaved = await DatabaseService.saveRecord(book, "books");
    if (!isSaved) throw new Error("Import failed");
  } finally {
    if (!isSaved) {
      if (!hasKeptFile) await BookUtil.deleteOfflineBook(book.key);
      if (coverName) await CoverUtil.deleteOfflineCover(book.key);
    }
  }
  listAsRecent(book.key);
  return true;
}

/** Uploads a new book to the drive, the cover first. If this fails, the next sync uploads it. */
export async function uploadImportedBook({ key, format }: Book): Promise<boolean> {
  try {
    await CoverUtil.uploadCover(key);
    return await BookUtil.uploadBook(key, format);
  } catch (error) {
    console.error("The new book did not reach the drive", error);
    return false;
  }
}
