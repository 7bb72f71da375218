// Provides the texts for read-aloud and highlights the spoken sentence. The app splits the texts into sentences and
// returns them with different white space, so they are compared without it.

import { splitSentences } from "../../src/kit/text/sentences";
import type { Feature } from "../feature";
import type { Reader } from "../reader";
import type { Span } from "../text/blocks";
import { TightText } from "../text/find";
import { findSentence, paragraphsOf, readAloud, readableSpans, spokenText } from "../text/paragraphs";
import { type SectionText, UnitList } from "../text/sectionText";
import { addMarks, removeMarks } from "../view/marks";
import type { PageView } from "../view/pageView";

interface Spoken extends Span {
  text: SectionText;
  style: string;
}

export function speech(reader: Reader): Feature {
  /** Index in the last answer to `audioText` of the text at which the page began. */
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

  /** Prefers a match after the previous sentence over an earlier one with the same words. */
  const find = (view: PageView, sentence: string): Span | null => {
    const { text } = view;
    const shown = view.shownRange();
    const after = spoken?.text === text ? findSentence(text, sentence, spoken.end) : null;
    if (after && isOn(after, shown)) return after;
    // The first sentence may have begun on the previous page.
    const first = paragraphsOf(text).find(({ end }) => end > shown.start);
    const here = findSentence(text, sentence, first?.start ?? 0);
    return here && isOn(here, shown) ? here : (after ?? here);
  };

  const highlight = async (sentence: string, style: string) => {
    const view = reader.view;
    const found = view && find(view, sentence);
    const isGoingOn = view && spoken?.text === view.text;
    clear();
    spoken = view && found ? { ...found, text: view.text, style } : undefined;
    if (!view || !spoken) return;
    // The last sentence was longer than the page, or the user has turned back. Who has read ahead stays there.
    if (isGoingOn && spoken.start >= view.shownRange().end) {
      await reader.goTo({ section: view.text.index, offset: spoken.start });
    }
    const now = reader.view;
    if (!now) return;
    if (!drawn.get(now)?.length) draw(now, now.piece);
    for (const feature of reader.features) feature.focusOn?.(now, spoken);
  };

  const textsFromPage = async () => {
    const text = await reader.textOf(reader.place.section);
    const shown = reader.view?.text === text ? reader.view.shownRange().start : 0;
    const spans = splitAtSentence(text, shown);
    chapterDocIndex = text.index;
    const first = spans.findIndex(({ end }) => end > shown);
    // After the last text of a chapter, for example on a picture, reading continues with the next chapter.
    startIndex = first < 0 ? spans.length : first;
    return spans.map((span) => readAloud(text, span));
  };

  return {
    decorate: (view, part) => {
      if (part.start === view.piece.start && part.end === view.piece.end) drawn.delete(view);
      draw(view, part);
    },
    operations: {
      audioText: async () => {
        // The text of a scanned page may still be in recognition.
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
          // An unreadable chapter is skipped but keeps its place in the list.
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
 * The visible part of each paragraph. A paragraph that continues on another page is split into sentences, in the same
 * way as the app will do it: the last complete one tells the app when to turn the page.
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
    .map((span) => readAloud(view.text, span))
    .filter(Boolean);
}

/** Splits a paragraph into the sentences that the app will have spoken. */
function sentencesOf(text: SectionText, span: Span): Span[] {
  const read = spokenText(text, span);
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
  return readableSpans(list).map((span) => readAloud(list, span));
}

/**
 * The paragraphs of a chapter. The one that continues from the previous page is split before its first visible
 * sentence, so that reading can begin there.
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
