// What kind of book a record stands for: read as pages or as running text, and by which of the readers.

import type { Book } from "../records/records";
import { ConfigService } from "../settings/configService";
import { isOn, setting } from "../settings/setting";

const fixedPages = ["PPTX", "PPT", "XPS", "OXPS", "DJVU", "DJV", "OFD"];
const maybeFixed = ["EPUB", "MOBI", "AZW3", "AZW"];
const megabyte = 1_048_576;

/** A PDF shown as its own pages, not turned into running text. */
export function isReadingRawPDF(book: Book): boolean {
  return book.format === "PDF" && !ConfigService.getAllListConfig("convertPDFBooks").includes(book.key);
}

export function isFixedLayoutComic(book: Book): boolean {
  return maybeFixed.includes(book.format) && book.layout === "pre-paginated";
}

export function isPaginatedBook(book: Book): boolean {
  return (
    isReadingRawPDF(book) ||
    book.format.startsWith("CB") ||
    fixedPages.includes(book.format) ||
    isFixedLayoutComic(book)
  );
}

const passwordNote = /protected PDF: #([^#]+)#/;

/** The password that was kept with a protected PDF. */
export function getPdfPassword(book: Book): string {
  if (book.format !== "PDF") return "";
  return passwordNote.exec(book.description ?? "")?.[1] ?? "";
}

/** For the screen: a password is not for whoever looks over the reader's shoulder. */
export function withoutPassword(description: string): string {
  return description.replace(new RegExp(passwordNote, "g"), "").trim();
}

/** A description that takes the place of another keeps its password, unless it names one itself. */
export function keepingPassword(description: string, before: string): string {
  const note = passwordNote.test(description) ? undefined : passwordNote.exec(before)?.[0];
  return note ? `${description}\n${note}`.trim() : description;
}

export function getReaderRoute(book: Book): "comic" | "pdf" | "default" {
  if (book.format === "CBZ") return "comic";
  if (!isReadingRawPDF(book) || isOn("isUseDefaultPdfViewer")) {
    return "default";
  }
  const limit = setting("pdfSizeLimit");
  const isScanned = (book.description ?? "").includes("scanned");
  return book.size > limit * megabyte || isScanned ? "pdf" : "default";
}

const readerPaths = { comic: "/comic-reader", pdf: "/pdf-reader", default: "/reader" } as const;

export const getReaderPath = (book: Book) => readerPaths[getReaderRoute(book)];
