// Pages that are painted behind their unseen text: the colour of their paper, and how marks show on them.

import type { Feature } from "../feature";
import { FixedReader } from "../fixedReader";
import { post } from "../host";
import type { Reader } from "../reader";
import type { PageView } from "../view/pageView";
import { tintPapers } from "../view/paper";

// The app sends such books no sheet but their margin.
const css = `
body,body *{color:transparent !important}
body{-webkit-user-select:none;user-select:none}
span{-webkit-user-select:text;user-select:text}
::selection{color:transparent;background:#3b82f655}
.pavrik-note{cursor:pointer}
.pavrik-note-icon{position:absolute;top:-0.6em;font-size:0.8em;cursor:pointer}
.pavrik-note-icon::before{content:"📋";color:gray}
[data-dark] :is(.pavrik-filled,.pavrik-highlight-text){opacity:0.35}`;

/** Words reach into the blank around them, so that a finger beside a line still has hold of it. */
const wideWords = 'span::before{content:"";position:absolute;inset:-0.3em -1em}span>*{position:relative}';

export function paintedPages(reader: Reader): Feature {
  if (!(reader instanceof FixedReader) || !reader.book.sections[0]?.paint) return {};
  const { strip, options } = reader;
  let isDark = false;

  const blend = ({ frame, document: doc }: PageView) => {
    // Marks lie over the ink, like those of a felt pen. That costs a layer, which pages without any are spared.
    frame.style.mixBlendMode = !isDark && doc.querySelector("pavrik-mark") ? "multiply" : "";
    doc.documentElement.toggleAttribute("data-dark", isDark);
  };
  const tint = (colour: string) => {
    if (options.isKeepPDFBackground !== "yes") isDark = tintPapers(strip.element, colour);
    strip.views.forEach(blend);
  };
  tint(options.backgroundColor);

  /** The app answers with a page's notes, and takes no such message about a PDF for its reader's place. */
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
    dress: (view) => {
      blend(view);
      if (strip.isScrolled && options.format === "PDF") reader.do(() => askForNotes(view));
    },
    operations: { addPageAnimation: tint },
  };
}
