// Translation of the whole book: the app asks for texts without a translation and delivers the translations later. They
// are displayed below the original paragraphs or in place of them.

import type { Feature } from "../feature";
import type { Reader } from "../reader";
import type { Span } from "../text/blocks";
import { blockOf } from "../text/blocks";
import { paragraphsIn, readLines } from "../text/paragraphs";
import { ownMark } from "../text/sectionText";
import { addMarks, formulaOf } from "../view/marks";
import type { PageView } from "../view/pageView";
import { pagesAround } from "./nearbyTexts";

/** The app reports failures. Without any answer after this time, the text may be requested again. */
const patience = 50_000;

interface Paragraph extends Span {
  source: string;
}

export function translation(reader: Reader): Feature {
  const mode = reader.options.fullTranslationMode;
  const isOn = mode === "both" || mode === "target";
  const translations = new Map<string, string>();
  const asked = new Map<string, ReturnType<typeof setTimeout>>();
  /** The elements for translations, by the start offset of their paragraph. */
  const hosts = new WeakMap<PageView, Map<number, HTMLElement>>();

  const hostOf = (view: PageView, span: Span): HTMLElement => {
    const own = hosts.get(view) ?? new Map<number, HTMLElement>();
    hosts.set(view, own);
    const host = own.get(span.start) ?? addHost(view, span);
    own.set(span.start, host);
    return host;
  };

  const draw = (view: PageView, paragraphs: Paragraph[]) => {
    for (const span of paragraphs) {
      const { source } = span;
      const translated = translations.get(source);
      if (translated === undefined) {
        if (asked.has(source)) hostOf(view, span).className = "pavrik-translation-loading";
        else hosts.get(view)?.get(span.start)?.removeAttribute("class");
        continue;
      }
      const host = hostOf(view, span);
      if (host.dataset.pavrikTranslation === translated) continue;
      if (mode === "target" && host.dataset.pavrikTranslation === undefined) hideSource(view, span);
      host.className = `pavrik-translation-host${isTitle(host) ? " pavrik-title" : ""}`;
      host.dataset.pavrikTranslation = translated;
    }
    view.changed();
  };

  const redraw = (isMeant: (source: string) => boolean) =>
    reader.do(async () => {
      const view = reader.view;
      const changed = view && textsIn(view, view.piece).filter(({ source }) => isMeant(source));
      const first = changed?.[0];
      if (!first) return;
      // A translation below a paragraph affects only the text after it; one in its place changes the paragraph itself.
      await reader.redraw(mode === "target" ? first.start : first.end, (on) => draw(on, changed));
    });

  const ask = (source: string) => {
    const giveUp = () => {
      asked.delete(source);
      redraw((text) => text === source);
    };
    asked.set(source, setTimeout(giveUp, patience));
  };

  if (!isOn)
    return { operations: { getBatchTransTexts: async () => [], handleBatchTransResult: () => undefined } };
  return {
    decorate: (view, part) => {
      if (part.start === view.piece.start && part.end === view.piece.end) hosts.delete(view);
      draw(view, textsIn(view, part));
    },
    close: () => {
      for (const timer of asked.values()) clearTimeout(timer);
    },
    operations: {
      getBatchTransTexts: () =>
        reader.run(() => {
          if (!reader.view) return [];
          const wanted = textsIn(reader.view, pagesAround(reader.view))
            .map(({ source }) => source)
            .filter((source) => /\p{L}/u.test(source) && !translations.has(source) && !asked.has(source));
          const texts = [...new Set(wanted)];
          texts.forEach(ask);
          if (texts.length) redraw((source) => texts.includes(source));
          return texts;
        }),
      handleBatchTransResult: (texts, results) => {
        for (const [i, source] of texts.entries()) {
          const translated = results[i];
          clearTimeout(asked.get(source));
          asked.delete(source);
          if (typeof translated === "string") translations.set(source, translated);
        }
        redraw((source) => texts.includes(source));
      },
    },
  };
}

/** Whole paragraphs, as far as they are in the same piece. */
function textsIn({ text, piece }: PageView, part: Span): Paragraph[] {
  return paragraphsIn(text, piece)
    .filter(({ start, end }) => start < part.end && end > part.start)
    .map((span) => ({ ...span, source: readLines(text, span) }));
}

/** Whether the translation belongs to a heading or a centred line. */
function isTitle(host: HTMLElement): boolean {
  const view = host.ownerDocument.defaultView;
  const block = blockOf(host);
  return !!host.closest("h1,h2,h3,h4,h5,h6") || view?.getComputedStyle(block).textAlign === "center";
}

/** Hides the original text without removing it, so that its position is still known. */
function hideSource(view: PageView, span: Span): void {
  const marks = addMarks(view, [span], (mark) => {
    mark.className = "pavrik-source";
  });
  for (const mark of marks) {
    for (const reading of mark.closest("ruby")?.querySelectorAll("rt,rp") ?? []) {
      reading.classList.add("pavrik-source");
    }
  }
}

/** Adds an empty element after a paragraph's text, within the same block. Its attributes determine its style. */
function addHost(view: PageView, { end }: Span): HTMLElement {
  const host = view.document.createElement("pavrik-mark");
  host.setAttribute(ownMark, "");
  const { units } = view;
  const last = units.units[units.indexAt(Math.min(end, view.piece.end) - 1)];
  if (!last) return host;
  const block = blockOf(last);
  let before: Node = formulaOf(last) ?? last;
  // Not inside a link or italics at the end of the paragraph.
  while (before.parentNode && before.parentNode !== block && !before.nextSibling) before = before.parentNode;
  before.parentNode?.insertBefore(host, before.nextSibling);
  return host;
}
