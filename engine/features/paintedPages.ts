// Pages painted behind an invisible text layer: their background colour, and the blending of marks.

import type { Feature } from "../feature";
import { FixedReader } from "../fixedReader";
import { post } from "../host";
import type { Reader } from "../reader";
import { setPageColour } from "../view/pageCanvas";
import type { PageView } from "../view/pageView";

// For such books, the app's style sheet contains only the margins.
const css = `
body,body *{color:transparent !important}
body{-webkit-user-select:none;user-select:none}
span{-webkit-user-select:text;user-select:text}
::selection{color:transparent;background:#3b82f655}
.pavrik-note{cursor:pointer}
.pavrik-note-icon{position:absolute;top:-0.6em;font-size:0.8em;cursor:pointer}
.pavrik-note-icon::before{content:"📋";color:gray}
[data-dark] :is(.pavrik-filled,.pavrik-highlight-text){opacity:0.35}`;

/** Extends the clickable area of words, so that a touch beside a line still selects text. */
const wideWords = 'span::before{content:"";position:absolute;inset:-0.3em -1em}span>*{position:relative}';

export function paintedPages(reader: Reader): Feature {
  if (!(reader instanceof FixedReader) || !reader.book.sections[0]?.paint) return {};
  const { strip, options } = reader;
  let isDark = false;

  const blend = ({ frame, document: doc }: PageView) => {
    // Marks are blended like a highlighter. That costs a compositing layer, so pages without marks do without.
    frame.style.mixBlendMode = !isDark && doc.querySelector("pavrik-mark") ? "multiply" : "";
    doc.documentElement.toggleAttribute("data-dark", isDark);
  };
  const tint = (colour: string) => {
    if (options.isKeepPDFBackground !== "yes") isDark = setPageColour(strip.element, colour);
    strip.views.forEach(blend);
    strip.sharpenSoon();
  };
  tint(options.backgroundColor);

  /** The app replies with the page's notes. For a PDF, it does not save the position in this message. */
  const askForNotes = (view: PageView) => {
    if (view === reader.view) return;
    const bookLocation = reader.locations.describe(view.text, 0, false);
    post({ event: "content-loaded", bookLocation, progress: reader.progress(view) });
  };

  return {
    attach: (view) => {
      const { document: doc, window } = view;
      new MutationObserver(() => blend(view)).observe(doc.body, { childList: true, subtree: true });
      const sheet = new (window as Window & typeof globalThis).CSSStyleSheet();
      sheet.replaceSync(css + (options.enablePDFSelectionOptimization === "yes" ? wideWords : ""));
      doc.adoptedStyleSheets = [...doc.adoptedStyleSheets, sheet];
    },
    decorate: (view) => {
      blend(view);
      if (strip.isScrolled && options.format === "PDF") reader.do(() => askForNotes(view));
    },
    operations: { addPageAnimation: tint },
  };
}
