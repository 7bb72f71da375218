// The texts that are read aloud, and the spoken sentence in the book. The app cuts the texts into sentences
// and brings them back with other white space, so they are found by their letters alone.

import { splitSentences } from "../../src/kit/text/sentences";
import type { Feature } from "../feature";
import type { Reader } from "../reader";
import type { Span } from "../text/blocks";
import { TightText } from "../text/find";
import { findSentence, paragraphsOf, ReadText, readableSpans, readSpan } from "../text/paragraphs";
import { type SectionText, UnitList } from "../text/sectionText";
import { addMarks, removeMarks } from "../view/marks";
import type { PageView } from "../view/pageView";

interface Spoken extends Span {
  text: SectionText;
  style: string;
}

export function speech(reader: Reader): Feature {
  /** Place in the last answer to `audioText` where the page began. */
  let startIndex = 0;
  let chapterDocIndex = 0;
  let spoken: Spoken | undefined;
  const drawn = new Map<PageView, HTMLElement[]>();

  const draw = (view: PageView, part: Span) => {
    if (!spoken || spoken.text !== view.text) return;
    const { style } = spoken;
    const span = { start: Math.max(spoken.start, part.start), end: Math.min(spoken.end, part.end) };
    const marks = addMarks(view, [span], (mark) => {
      mark.className = "pavrik-highlight-text";
      mark.style.cssText = style;
    });
    drawn.set(view, [...(drawn.get(view) ?? []), ...marks]);
  };
  const clear = () => {
    for (const [view, marks] of drawn) {
      const standing = marks.filter((mark) => mark.isConnected);
      if (standing.length) removeMarks(view, standing);
    }
    drawn.clear();
  };

  /** The sentence that follows the one spoken before, rather than an earlier one of the same words. */
  const find = (view: PageView, sentence: string): Span | null => {
    const { text } = view;
    const shown = view.shownRange();
    const after = spoken?.text === text ? findSentence(text, sentence, spoken.end) : null;
    if (after && isOn(after, shown)) return after;
    // A sentence that runs into the page begins before it, in the same paragraph.
    const first = paragraphsOf(text).find(({ end }) => end > shown.start);
    const here = findSentence(text, sentence, first?.start ?? 0);
    return here && isOn(here, shown) ? here : (after ?? here);
  };

  const highlight = async (sentence: string, style: string) => {
    const view = reader.view;
    const found = view && find(view, sentence);
    const wasFollowed = view && spoken?.text === view.text && isOn(spoken, view.shownRange());
    clear();
    spoken = view && found ? { ...found, text: view.text, style } : undefined;
    if (!view || !spoken) return;
    // A sentence may be longer than the page, so that no page seems read to its end: go along with it.
    if (wasFollowed && spoken.start >= view.shownRange().end) {
      await reader.goTo({ section: view.text.index, offset: spoken.start });
    }
    const now = reader.view;
    if (!now) return;
    if (!drawn.get(now)?.length) draw(now, now.piece);
    for (const feature of reader.features) feature.attend?.(now, spoken);
  };

  const textsFromPage = async () => {
    const text = await reader.textOf(reader.place.section);
    const shown = reader.view?.text === text ? reader.view.shownRange().start : 0;
    const spans = splitAtSentence(text, shown);
    chapterDocIndex = text.index;
    const first = spans.findIndex(({ end }) => end > shown);
    // From a picture behind the chapter's last words, reading goes on with the next chapter.
    startIndex = first < 0 ? spans.length : first;
    return spans.map((span) => readSpan(text, span));
  };

  return {
    dress: (view, part) => {
      if (part.start === view.piece.start && part.end === view.piece.end) drawn.delete(view);
      draw(view, part);
    },
    operations: {
      audioText: async () => {
        // The text of a scanned page may be on its way.
        await reader.complete(await reader.run(() => reader.place.section)).catch(() => undefined);
        return reader.run(textsFromPage);
      },
      audioStartIndex: () => reader.run(() => startIndex),
      audioChapterDocIndex: () => reader.run(() => chapterDocIndex),
      visibleText: () => reader.run(() => reader.views.flatMap(visibleTexts)),
      getRestAudioText: async (count) => {
        const first = await reader.run(() => reader.place.section + 1);
        const rest: { audioText: string[] }[] = [];
        for (const section of reader.book.sections.slice(first, first + Math.max(0, count))) {
          // A chapter that can't be read is passed over in silence, but keeps its place in the list.
          rest.push({ audioText: await section.load().then(textsOf, () => []) });
        }
        return rest;
      },
      highlightAudioNode: (sentence, style) => reader.do(() => highlight(sentence, style)),
      scrollToText: (sentence) =>
        reader.do(async () => {
          const view = reader.view;
          const found = view && find(view, sentence);
          if (!found || isOn(found, view.shownRange())) return;
          await reader.goTo({ section: view.text.index, offset: found.start });
        }),
    },
  };
}

const isOn = (span: Span, page: Span) => span.start < page.end && span.end > page.start;

/**
 * What is seen of each paragraph. One that the page cuts is given sentence by sentence, as the app will cut
 * the whole of it: the last one that is all here tells the app when to turn the page.
 */
function visibleTexts(view: PageView): string[] {
  const shown = view.shownRange();
  return paragraphsOf(view.text)
    .filter((span) => isOn(span, shown))
    .flatMap((span) =>
      span.start >= shown.start && span.end <= shown.end ? [span] : sentencesOf(view.text, span),
    )
    .filter((span) => isOn(span, shown))
    .map(({ start, end }) => ({ start: Math.max(start, shown.start), end: Math.min(end, shown.end) }))
    .map((span) => readSpan(view.text, span))
    .filter(Boolean);
}

/** A paragraph in the parts in which the app will have it spoken. */
function sentencesOf(text: SectionText, span: Span): Span[] {
  const read = new ReadText(text, span);
  const letters = new TightText(read.text);
  const starts: number[] = [];
  let at = 0;
  for (const sentence of splitSentences(read.text)) {
    const found = letters.find(sentence, at);
    if (!found || found.start < at) continue;
    if (at) starts.push(read.spanOf(found.start, found.end).start);
    at = found.end;
  }
  return [span.start, ...starts].map((start, i) => ({ start, end: starts[i] ?? span.end }));
}

function textsOf(document: Document): string[] {
  const list = new UnitList(document.querySelector("body") ?? document.documentElement);
  return readableSpans(list).map((span) => readSpan(list, span));
}

/**
 * Paragraphs of a chapter, with the one that runs into the page cut before the first sentence that is seen
 * there: reading aloud can begin with it.
 */
function splitAtSentence(text: SectionText, page: number): Span[] {
  return paragraphsOf(text).flatMap((span) => {
    if (span.start >= page || span.end <= page) return [span];
    const first = sentencesOf(text, span).find(({ end }) => end > page);
    if (!first || first.start === span.start) return [span];
    return [
      { start: span.start, end: first.start },
      { start: first.start, end: span.end },
    ];
  });
}
