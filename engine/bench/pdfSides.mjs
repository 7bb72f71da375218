// The page scripts for both sides of the PDF benchmark. Both scroll through the pages and have a text layer.

import { defaultOptions, startLocation } from "../test/options";

async function until(isTrue) {
  while (!isTrue()) await new Promise((resolve) => setTimeout(resolve, 2));
}

const heard = new Set();
/**
 * Index of the page last turned to. It is kept between calls of `turnTo`, so `turnTo(60)` after
 * `turnTo(20)` makes 40 turns.
 */
let shown = 0;
let pageCount = 0;
let viewer;

/** Whether the middle of the screen's upper half is painted. */
function isPainted() {
  return [...document.querySelectorAll("canvas")].some((canvas) => {
    const { top, bottom } = canvas.getBoundingClientRect();
    return top < 200 && bottom > 200 && getComputedStyle(canvas).visibility === "visible";
  });
}

const ours = {
  async open(url) {
    const options = { ...defaultOptions, format: "PDF", readerMode: "scroll" };
    // Must exist before the engine's script is added below, since the messages drive the opening:
    // "pdf-js-ready" starts the book, "book-inited" asks for the first place, and "page-changed"
    // lets `until` finish once a canvas is painted.
    window.ReactNativeWebView = {
      postMessage(text) {
        const { event, progress } = JSON.parse(text);
        pageCount = progress?.totalPage ?? pageCount;
        heard.add(event);
        if (event === "pdf-js-ready") window.Pavrik.BookHelper.initMobileBook(url, options);
        if (event === "book-inited") window.rendition.goToPosition(JSON.stringify(startLocation));
      },
    };
    document.head.append(Object.assign(document.createElement("script"), { src: "/engine.js" }));
    await until(() => heard.has("page-changed") && isPainted());
    return performance.now();
  },
  async turnTo(last) {
    // In a file of 300 pages, `shown` gets no further than 298, however large `last` is.
    for (; shown < Math.min(last, pageCount - 2); shown++) {
      // Forgets the "page-changed" of the turn before, which would otherwise satisfy `until` too
      // early.
      heard.clear();
      window.rendition.nextChapter();
      await until(() => heard.has("page-changed") && isPainted());
    }
  },
};

const isRendered = (index) => viewer.getPageView(index)?.renderingState === 3;

const theirs = {
  async open(url) {
    const load = (name) => import(`${location.origin}/${name}.mjs`);
    const library = await load("pdf.min");
    library.GlobalWorkerOptions.workerSrc = "/pdf.worker.min.mjs";
    const standardFontDataUrl = `${location.origin}/pdf/standard_fonts/`;
    const opening = library.getDocument({
      url,
      disableAutoFetch: true,
      disableStream: true,
      standardFontDataUrl,
    });
    // The viewer module takes the library from a global that `pdf.min` sets, so it has to be
    // loaded second.
    const { EventBus, PDFViewer } = await load("pdf_viewer");
    document.body.innerHTML =
      '<div style="position:absolute;inset:0;overflow:auto"><div class="pdfViewer"></div></div>';
    const eventBus = new EventBus();
    viewer = new PDFViewer({ container: document.body.firstChild, eventBus, removePageBorders: true });
    // The scale can be set once the viewer has its pages, which this event reports. The listener
    // is therefore added before `setDocument`.
    eventBus.on("pagesinit", () => {
      viewer.currentScaleValue = "page-width";
    });
    viewer.setDocument(await opening.promise);
    await until(() => isRendered(0));
    return performance.now();
  },
  async turnTo(last) {
    for (; shown < Math.min(last, viewer.pagesCount - 2); shown++) {
      // `currentPageNumber` counts from 1 and `isRendered` from 0: with `shown` at 0, page 2 is
      // requested and index 1 awaited.
      viewer.currentPageNumber = shown + 2;
      await until(() => isRendered(shown + 1));
    }
  },
};

window.side = location.pathname.includes("withdep") ? ours : theirs;
// The bare viewer starts at once, but the app loads the engine only after the page.
const loaded = window.side === ours && new Promise((resolve) => addEventListener("load", resolve));
// `pdf.mjs` waits for this promise, so a failure to open the file rejects there.
window.opened = Promise.resolve(loaded).then(() => window.side.open("/book.pdf"));
