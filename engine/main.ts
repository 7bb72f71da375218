// The engine script. It is one classic script: when it has loaded, everything below is there.

import "./polyfills";
import { type Book, isFixedPage } from "./book/book";
import { inChosenScript } from "./book/chinese";
import { openBook } from "./book/open";
import { breathe } from "./breathe";
import { FixedReader } from "./fixedReader";
import { post, postError } from "./host";
import { addMobileBook } from "./import";
import { loadPart } from "./parts/load";
import type { BookOpenOptions, PavrikGlobal, Rendition } from "./protocol";
import { Reader } from "./reader";
import { createRendition } from "./rendition";
import { inTime } from "./timeLimit";
import { prepareFrame } from "./view/contentFrame";
import { rehearse } from "./view/rehearse";
import type { Stage } from "./view/stage";

declare global {
  interface Window {
    Pavrik: PavrikGlobal;
    /** Started by `withdep.html`. */
    pdfWorker?: Worker;
    rendition: Partial<Rendition> | undefined;
  }
}

let reader: Reader | undefined;
/** Of the book before: its page stays on show until the next one stands. */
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

/** Most settings open the book again; the parsed file is kept while it would be read the same way. */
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
  // A chapter that can't be read tells nothing; the book opens all the same.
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

prepareFrame(window.pdfWorker ? undefined : rehearse);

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
    // The app goes on all the same: the book that needs the part tries again, and tells its reader.
    .catch(console.warn)
    // The part may be there already. The app hears first that the script is.
    .then(breathe)
    .then(() => post({ event: "pdf-js-ready" }));
}
