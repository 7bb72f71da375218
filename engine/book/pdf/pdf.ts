// PDF, either as its own pages, painted behind an invisible text layer, or converted to flowing text.

import { PDFDateString, type PDFDocumentProxy } from "pdfjs-dist/legacy/build/pdf.mjs";
import { BookError, unlessAway } from "../../host";
import { engineErrorTexts, type OutlineEntry, type PageCrop } from "../../protocol";
import {
  type Book,
  type BookFile,
  type BookMetadata,
  type ContentsItem,
  emptyMetadata,
  type Section,
} from "../book";
import { emptyDocument } from "../markup";
import { pageHref, pageItem } from "../pageList";
import { convertedPages, hasNoText, samplesOf } from "./converted";
import { destinationHref, outlineOf, pointIn } from "./outline";
import { pageDocument } from "./pageDocument";
import { depthsOf, pageBox, pagePicture, painterOf, preparePage } from "./painting";
import { PdfFile } from "./pdfFile";

/**
 * Without options, as in an import, this reads the metadata and checks for a text layer. With
 * options, it reads the outline and either prepares painted pages or converts the text.
 */
export async function openPdf({ url, size, bytes, options }: BookFile): Promise<Book> {
  let file: PdfFile;
  try {
    file = await PdfFile.open({ url, size, bytes, password: options?.password ?? "" });
  } catch (error) {
    // During an import, nobody can be asked for the password.
    if (!options && error instanceof BookError && error.text === engineErrorTexts.password) return lockedBook;
    throw error;
  }
  const isPainted = options && options.isConvertPDF !== "yes";
  // Not awaited, so the page loads while the outline is being read. A missing or non-numeric
  // location means the first page.
  if (isPainted) preparePage(file, Number(options.bookLocation?.chapterDocIndex) || 0);
  // Unreadable metadata is replaced by empty metadata, but a rejection of any other part makes
  // opening fail.
  const [metadata, outline, isScanned, converted] = await Promise.all([
    isPainted ? emptyMetadata : file.withDocument(metadataOf).catch(() => emptyMetadata),
    options ? file.withDocument(outlineOf) : [],
    !options && samplesOf(file).then(hasNoText),
    options?.isConvertPDF === "yes" && convertedPages(file, options),
  ]);
  const indices = Array.from({ length: file.pageCount }, (_, index) => index);
  // The converted book is spread last, so its members replace those for painted pages. If nothing
  // was converted, the spread adds nothing.
  return {
    // By this word, the app recognises scanned documents.
    metadata: { ...metadata, description: isScanned ? "scanned" : "" },
    sections: indices.map((index) => pageSection(file, index, options?.pdfCrop)),
    contents: outline.length ? outline.map(contentsItem) : indices.map(pageItem),
    layout: "pre-paginated",
    hasCfi: false,
    pageCount: file.pageCount,
    // The longer side becomes 900 pixels: a page of 600 by 800 points is scaled by 1.125 to 675 by
    // 900.
    cover: () => pagePicture(file, 0, ({ width, height }) => 900 / Math.max(width, height)),
    resource: async () => null,
    close: () => file.close(),
    ...converted,
  };
}

function pageSection(file: PdfFile, index: number, crop: PageCrop | undefined): Section {
  // Set by load and used by depthOf, which gives undefined until the page has been loaded.
  let depthOf: ReturnType<typeof depthsOf> | undefined;
  return {
    href: pageHref(index),
    size: 1,
    load: () =>
      file
        .withPage(index, (page, document) => {
          // The crop must be the same here, in pageDocument, in paint and in measure, or depths
          // and text would not match the visible area.
          depthOf = depthsOf(page, pageBox(page, crop));
          return pageDocument(page, document, crop);
        })
        .catch(unlessAway(emptyDocument)),
    depthOf: (id) => {
      const point = pointIn(id);
      return point && depthOf?.(point);
    },
    paint: painterOf(file, index, { crop }),
    measure: () => file.withPage(index, async (page) => pageBox(page, crop)),
  };
}

/**
 * What remains of the entry without its title and children is the target of the link.
 */
function contentsItem({ title, children, ...target }: OutlineEntry): ContentsItem {
  return { label: title, href: destinationHref(target), subitems: children.map(contentsItem) };
}

/**
 * Lets an import succeed for a file that needs a password, with one empty page. It holds no open
 * file, so there is nothing to close.
 */
const lockedBook: Book = {
  metadata: emptyMetadata,
  sections: [{ href: pageHref(0), size: 1, load: async () => emptyDocument() }],
  contents: [],
  layout: "pre-paginated",
  hasCfi: false,
  cover: async () => null,
  resource: async () => null,
};

/** Default titles that programs give to unnamed documents. */
const noTitle =
  /^(?:untitled|unknown|microsoft word - .*|.*\.(?:docx?|dvi|indd|pdf|qx[dp]|rtf|tex|tiff?|jpe?g))$/i;

async function metadataOf(document: PDFDocumentProxy): Promise<BookMetadata> {
  const { info, metadata } = await document.getMetadata();
  // Lists become one text, so ["a", "b"] gives "a, b", and a missing value gives an empty one.
  const text = (value: unknown) => [value ?? ""].flat().join(", ").replaceAll("\0", "").trim();
  // The info dictionary takes precedence; the XMP entry counts only if the former is blank after
  // cleaning.
  const told = (name: string, newer = "") => text(Reflect.get(info, name)) || text(metadata?.get(newer));
  // The day is in UTC, so half past midnight at an offset of +2 hours gives the day before.
  // Unreadable dates become empty.
  const date = (name: string) => PDFDateString.toDateObject(told(name))?.toISOString().slice(0, 10) ?? "";
  // A title is dropped only if noTitle matches all of it: "thesis.tex" goes, "thesis.tex, second
  // draft" stays.
  return {
    ...emptyMetadata,
    title: told("Title", "dc:title").replace(noTitle, ""),
    author: told("Author", "dc:creator"),
    publisher: told("Publisher", "dc:publisher"),
    subject: told("Subject", "dc:description"),
    language: told("Language", "dc:language"),
    rights: told("Rights", "dc:rights"),
    published: date("CreationDate"),
    modified: date("ModDate"),
  };
}
