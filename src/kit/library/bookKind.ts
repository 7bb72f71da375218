// Decides how a book is displayed: as fixed pages or as reflowable text, and in which of the three readers.

import type { Book } from "../records/records";
import { ConfigService } from "../settings/configService";
import { isOn, setting } from "../settings/setting";

const fixedPages = ["PPTX", "PPT", "XPS", "OXPS", "DJVU", "DJV", "OFD"];
const maybeFixed = ["EPUB", "MOBI", "AZW3", "AZW"];
const megabyte = 1_048_576;

/** Whether the user reads this PDF as reflowable text. */
export const isConverted = ({ key }: Pick<Book, "key">): boolean =>
  ConfigService.getAllListConfig("convertPDFBooks").includes(key);

/** Whether the book is a PDF that is shown as fixed pages, not converted to reflowable text. */
export function isReadingRawPDF(book: Book): boolean {
  return book.format === "PDF" && !isConverted(book);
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

/** The saved password of a protected PDF. It is stored in the book's description. */
export function getPdfPassword(book: Book): string {
  if (book.format !== "PDF") return "";
  return passwordNote.exec(book.description ?? "")?.[1] ?? "";
}

/** The description without the PDF password, for display. */
export function withoutPassword(description: string): string {
  return description.replace(new RegExp(passwordNote, "g"), "").trim();
}

/** Copies the PDF password from the old description into the new one, unless the new one has a password. */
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
