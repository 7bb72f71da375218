// The engine's entry point, one classic script: once it has loaded, all globals below exist.

import "./polyfills";
import { type Book, isFixedPage } from "./book/book";
import { inChosenScript } from "./book/chinese";
import { openBook } from "./book/open";
import { FixedReader } from "./fixedReader";
import { post, postError } from "./host";
import { addMobileBook } from "./import";
import { nextTask } from "./nextTask";
import { loadPart } from "./parts/load";
import type { BookOpenOptions, PavrikGlobal, Rendition } from "./protocol";
import { Reader } from "./reader";
import { createRendition } from "./rendition";
import { inTime } from "./timeLimit";
import { prepareFrame } from "./view/contentFrame";
import type { Stage } from "./view/stage";
import { warmUpLayout } from "./view/warmUpLayout";

declare global {
  interface Window {
    Pavrik: PavrikGlobal;
    /** The PDF library's worker, started by `withdep.html`. */
    pdfWorker?: Worker;
    rendition: Partial<Rendition> | undefined;
  }
}

let reader: Reader | undefined;
/** The previous book's stage: its page stays visible until the new book shows one. */
let leaving: Stage | undefined;
let opening = 0;
let parsed: { key: string; book: Promise<Book> } | undefined;

const parsingOptions: (keyof BookOpenOptions)[] = [
  "format",
  "charset",
  "parserRegex",
  "password",
  "pdfCrop",
  "isConvertPDF",
  "isScannedPDF",
  "paraSpacingValue",
  "titleSizeValue",
  "ocrEngine",
  "pdfPageCount",
];

/** Most changes of settings open the book again. The parsed file is reused unless the change affects parsing. */
function parse(url: string, options: BookOpenOptions): Promise<Book> {
  const key = JSON.stringify([url, ...parsingOptions.map((name) => options[name])]);
  if (parsed?.key !== key) {
    parsed?.book.then((old) => old.close?.(), console.warn);
    parsed = { key, book: load(url, options) };
  }
  const { book } = parsed;
  book.catch(() => {
    parsed = undefined;
  });
  return book;
}

async function load(url: string, options: BookOpenOptions): Promise<Book> {
  return openBook({
    url,
    options,
    name: "",
    format: options.format.toUpperCase(),
    charset: options.charset,
    parserRegex: options.parserRegex,
  });
}

async function initMobileBook(url: string, options: BookOpenOptions): Promise<void> {
  const turn = ++opening;
  if (reader) {
    reader.close();
    leaving = reader.stage;
  }
  reader = undefined;
  window.rendition = undefined;
  const book = await inChosenScript(await inTime(parse(url, options)), options.convertChinese);
  if (turn !== opening) return;
  const OwnReader = book.sections.some((_, section) => isFixedPage(book, section)) ? FixedReader : Reader;
  reader = new OwnReader(book, book.isStrip ? { ...options, readerMode: "scroll" } : options, leaving);
  leaving = undefined;
  const opened = reader;
  window.rendition = createRendition(opened);
  // If a chapter can't be read, its writing direction stays unknown, and the book opens all the same.
  const directed = opened.run(() => opened.findDirection().catch(console.warn));
  opened.readAhead(options.bookLocation).catch(console.warn);
  await directed;
  post({
    event: "book-inited",
    chapterList: opened.locations.chapterList,
    documentCount: book.sections.length,
    direction: opened.isReversed ? "rtl" : "ltr",
  });
}

function fail(error: unknown): void {
  leaving?.close();
  leaving = undefined;
  postError(error);
}

prepareFrame(window.pdfWorker ? undefined : warmUpLayout);

window.Pavrik = {
  BookHelper: {
    initMobileBook: (url, options) => void initMobileBook(url, options).catch(fail),
    addMobileBook,
  },
};

post({ event: "user-agent", userAgent: navigator.userAgent });
if (location.pathname.endsWith("/withdep.html")) {
  loadPart("pdf")
    .then(({ prepareWorker }) => prepareWorker(window.pdfWorker))
    // Not fatal: a book that needs this part tries to load it again and reports the failure to the user.
    .catch(console.warn)
    // The part may already be loaded. The app must hear first that the engine's script is.
    .then(nextTask)
    .then(() => post({ event: "pdf-js-ready" }));
}
