// The texts that the app passes to its services: those around the current place, or the current chapter.

import type { Feature } from "../feature";
import type { Reader } from "../reader";
import type { Span } from "../text/blocks";
import { paragraphsOf, readSpan } from "../text/paragraphs";
import type { SectionText } from "../text/sectionText";
import type { PageView } from "../view/pageView";

/** The number of following pages whose texts are requested together with the visible ones. */
const pagesAhead = 2;
/**
 * The maximum length of a chapter in bytes. In any language, bytes are a better measure of a language
 * model's tokens than characters are.
 */
const MOST = 48_000;
/** Replaces the omitted parts of a chapter. */
const GAP = "[…]";

export function nearbyTexts(reader: Reader): Feature {
  return {
    operations: {
      nearbyTexts: () =>
        reader.run(() => {
          const { view } = reader;
          if (!view) return { soon: [], texts: [] };
          const { start, end } = view.shownRange();
          const length = Math.max(end - start, 500);
          return {
            soon: textsIn(view.text, { start, end: start + 2 * length }),
            texts: textsIn(view.text, { start: start - length, end: start + 5 * length }),
          };
        }),
      chapterText: () => chapterText(reader),
    },
  };
}

/** Whole paragraphs, so that the texts do not depend on the font size. */
function textsIn(text: SectionText, part: Span): string[] {
  return paragraphsOf(text)
    .filter(({ start, end }) => start < part.end && end > part.start)
    .map((span) => readSpan(text, span))
    .filter((each) => /\p{L}/u.test(each));
}

/**
 * The current page and some that follow. A page may contain nothing but translations. The text before it counts too,
 * since shorter translations would pull it onto the page.
 */
export function pagesAround(view: PageView): Span {
  const { start, end } = view.shownRange();
  const length = Math.max(end - start, 500);
  return {
    start: Math.max(view.piece.start, start - length),
    end: Math.min(view.piece.end, start + (1 + pagesAhead) * length),
  };
}

/** The chapter's paragraphs or, if it is too long, those around the current place. */
async function chapterText(reader: Reader): Promise<string> {
  const { section, offset } = reader.place;
  const here = await reader.textOf(section);
  const textOf = async (index: number) => (index === section ? here : reader.loadText(index));
  const { start, end } = await reader.locations.chapterAround(here, offset, textOf);

  async function* paragraphs(step: 1 | -1): AsyncGenerator<string, undefined> {
    const last = step > 0 ? Math.min(end.section, reader.book.sections.length - 1) : start.section;
    for (let at = section; at * step <= last * step; at += step) {
      if (at !== section && reader.book.sections[at]?.isAside) continue;
      // Unreadable documents are skipped.
      const text = await textOf(at).catch(() => null);
      const spans = text ? paragraphsOf(text) : [];
      for (const span of step > 0 ? spans : [...spans].reverse()) {
        const isInside =
          (at > start.section || span.end > start.offset) && (at < end.section || span.start < end.offset);
        const isOnThisSide = at !== section || span.end > offset === step > 0;
        const paragraph = text && isInside && isOnThisSide && readSpan(text, span);
        if (paragraph) yield paragraph;
      }
    }
  }

  const [before, after] = [paragraphs(-1), paragraphs(1)];
  const texts: string[] = [];
  let room = 0;
  const take = async (side: typeof before) => {
    while (room > 0) {
      const { value: text, done } = await side.next();
      if (done) return;
      const size = new TextEncoder().encode(text).length;
      const length = Math.floor(text.length * Math.min(1, room / Math.max(1, size)));
      if (side === after) texts.push(text.slice(0, length));
      else texts.unshift(text.slice(text.length - length));
      room -= size;
    }
  };
  room = MOST / 2;
  await take(after);
  room += MOST / 2;
  await take(before);
  await take(after);
  if (room <= 0 && !(await before.next()).done) texts.unshift(GAP);
  if (room <= 0 && !(await after.next()).done) texts.push(GAP);
  return texts.join("\n");
}
