// Text selection by mouse, touch or keyboard. The app is told only of completed selections. Dragging the
// selection handles on a phone causes no touch events, so a selection is complete when it has not changed
// for a moment and no button is pressed.

import { splitSentences } from "../../src/kit/text/sentences";
import type { Feature } from "../feature";
import { post } from "../host";
import type { SelectionPosition } from "../protocol";
import type { Reader } from "../reader";
import { blockOf, type Span } from "../text/blocks";
import { tighten } from "../text/find";
import { paragraphsOf, readAloud } from "../text/paragraphs";
import { isText } from "../text/sectionText";
import type { PageView } from "../view/pageView";
import type { NoteRange } from "./notes";
import { SelectionReach } from "./selectionReach";

const restTime = 300;

interface Selected extends Span {
  view: PageView;
  text: string;
  /** The book's own words, if text rules show others. */
  words?: string;
}

export function selection(reader: Reader): Feature {
  /** The selection that the app was last told of. */
  let told: Selected | null = null;
  let owner: PageView | undefined;
  let isHeld = false;
  let rest: ReturnType<typeof setTimeout> | undefined;
  const reach = new SelectionReach(reader);

  const selected = () => (owner ? readSelection(owner) : null);
  const clear = () => {
    clearTimeout(rest);
    told = null;
    owner?.document.getSelection()?.removeAllRanges();
  };
  const dismiss = ({ text }: Selected) => {
    clear();
    post({ event: "select-text-after-touch", selectedText: text });
  };

  const report = () => {
    if (owner) reach.trim(owner);
    const now = selected();
    if (!now || isSame(now, told)) return;
    told = now;
    const { view, text, words, start, end } = now;
    const range: NoteRange = { section: view.text.index, start, end, length: view.text.length, words };
    post({
      event: "select-text",
      selectedText: text,
      sentence: sentenceAt(view, start),
      range,
      position: positionOf(reader, view),
      bookLocation: reader.locations.describe(view.text, start, false),
    });
  };

  const watchChanges = (view: PageView) => {
    if (view.isEmpty) return;
    const now = readSelection(view);
    if (now) owner = view;
    else if (owner !== view) return;
    else reach.forget();
    clearTimeout(rest);
    if (told && !isSame(now, told)) {
      told = null;
      post({ event: "selection-change" });
    }
    if (now && !isHeld) rest = setTimeout(report, restTime);
  };

  /** A press while text is selected only ends the selection. */
  const watchPresses = (target: Document, view?: PageView, signal?: AbortSignal) => {
    // The browser reports a new selection later than the press.
    const look = () => {
      const here = view ? readSelection(view) : null;
      if (here) owner = view;
      return here ?? selected();
    };
    const options = { capture: true, signal };
    let before: Selected | null = null;
    let pressed = { x: 0, y: 0 };
    const press = ({ screenX, screenY }: PointerEvent) => {
      isHeld = true;
      pressed = { x: screenX, y: screenY };
      clearTimeout(rest);
      before = look();
    };
    const release = ({ screenX, screenY }: PointerEvent) => {
      isHeld = false;
      clearTimeout(rest);
      const isDrawn = Math.hypot(screenX - pressed.x, screenY - pressed.y) > 3;
      // The browser removes the old selection only after this event. After a double click, a third click
      // may follow to select the paragraph.
      rest = setTimeout(report, isDrawn ? 0 : restTime);
    };
    target.addEventListener("pointerdown", press, options);
    target.addEventListener("pointerup", release, options);
    target.addEventListener("pointercancel", release, options);
    target.addEventListener(
      "click",
      (event) => {
        const now = look();
        if (!now && !before) return;
        event.stopPropagation();
        if (before && (!now || (isSame(now, before) && event.detail < 3))) dismiss(before);
        before = null;
      },
      options,
    );
  };
  const closing = new AbortController();
  watchPresses(document, undefined, closing.signal);

  return {
    attach: (view) => {
      view.document.addEventListener("selectionchange", () => watchChanges(view));
      watchPresses(view.document, view);
      reach.attach(view);
      // Dragging a selection past the edge, or focusing a link there, scrolls the page by itself.
      view.document.addEventListener("scroll", () => {
        if (reader.view === view && !view.isScrolled) view.turnTo(view.page);
      });
      view.document.addEventListener("keydown", (event) => {
        const now = selected();
        if (event.key === "Escape" && now) {
          event.stopImmediatePropagation();
          dismiss(now);
        }
        if (event.shiftKey && reader.view === view && reach.extend(view, event)) {
          event.stopImmediatePropagation();
          event.preventDefault();
        }
      });
    },
    moved: (view) => {
      const now = selected();
      if (!now) return;
      const shown = view.shownRange();
      const isShown = now.view === view && now.start < shown.end && now.end > shown.start;
      if (isShown) reach.moved(view);
      else dismiss(now);
    },
    close: () => {
      clearTimeout(rest);
      reach.close();
      closing.abort();
    },
    operations: { clearSelection: clear },
  };
}

function isSame(one: Selected | null, other: Selected | null): boolean {
  return one?.view === other?.view && one?.start === other?.start && one?.end === other?.end;
}

function readSelection(view: PageView): Selected | null {
  const chosen = view.document.getSelection();
  if (view.isEmpty || !chosen?.rangeCount || chosen.isCollapsed) return null;
  const range = chosen.getRangeAt(0);
  const start = view.units.offsetOf(range.startContainer, range.startOffset);
  const end = view.units.offsetOf(range.endContainer, range.endOffset);
  const shown = ruledText(view, { start, end });
  const text = (shown ?? chosen.toString()).replace(/[\u00ad\u200b]/g, "").trim();
  const own = view.text.text.slice(start, end);
  if (!text || !own.trim()) return null;
  return {
    view,
    text,
    start: start + own.length - own.trimStart().length,
    end: end - own.length + own.trimEnd().length,
    ...(shown !== null && { words: own.trim() }),
  };
}

const ruled = ".pavrik-text-rule-replace,.pavrik-text-rule-delete";

/**
 * The text as the user's text rules show it. The browser would give the words that they hide. Null if there are none in
 * this part.
 */
function ruledText({ document, units: list }: PageView, { start, end }: Span): string | null {
  if (!document.querySelector(ruled)) return null;
  let text = "";
  let lastRule: HTMLElement | null | undefined;
  let isRuled = false;
  let block: Element | undefined;
  for (let i = list.indexAt(start); (list.starts[i] ?? end) < end; i++) {
    const [unit, at] = [list.units[i], list.starts[i] ?? end];
    if (!unit || !isText(unit)) continue;
    const own = blockOf(unit);
    if (text && (own !== block || list.breaks.has(i))) text += "\n";
    block = own;
    const rule = unit.parentElement?.closest<HTMLElement>(ruled);
    if (rule) isRuled = true;
    if (!rule) text += unit.data.slice(Math.max(0, start - at), end - at).replace(/\s+/g, " ");
    else if (rule !== lastRule) text += rule.dataset.pavrikReplacement ?? "";
    lastRule = rule;
  }
  return isRuled ? text.replace(/ +/g, " ") : null;
}

/** The sentence as read-aloud splits it, so that reading can start there. */
function sentenceAt(view: PageView, offset: number): string {
  const { text } = view;
  const span = paragraphsOf(text).findLast(({ start }) => start <= offset);
  if (!span) return "";
  const paragraph = readAloud(text, span);
  const before = tighten(readAloud(text, { start: span.start, end: offset })).length;
  const all = tighten(paragraph);
  let end = 0;
  for (const sentence of splitSentences(paragraph)) {
    const own = tighten(sentence);
    end = Math.max(all.indexOf(own, end), end) + own.length;
    if (end > before) return sentence;
  }
  return paragraph;
}

/**
 * The bounding box of the visible selection. The app adds the page margins and, for a right-hand
 * page, half the width of the window.
 */
function positionOf(reader: Reader, view: PageView): SelectionPosition {
  const { inset, width, height, mode } = reader.geometry;
  const frame = view.frame.getBoundingClientRect();
  const { scale } = view;
  const rects = [...(view.document.getSelection()?.getRangeAt(0).getClientRects() ?? [])].filter(
    ({ left, right, top, bottom }) =>
      right > 0 && bottom > 0 && left < view.frame.clientWidth && top < view.frame.clientHeight,
  );
  const left = Math.max(0, Math.min(...rects.map((rect) => rect.left)));
  const top = Math.max(0, Math.min(...rects.map((rect) => rect.top)));
  const right = Math.min(view.frame.clientWidth, Math.max(...rects.map((rect) => rect.right)));
  const bottom = Math.min(view.frame.clientHeight, Math.max(...rects.map((rect) => rect.bottom)));
  const isFixed = reader.book.layout === "pre-paginated";
  const isRightPage = isFixed && mode === "double" && view.text.index % 2 === 1;
  return {
    top: frame.top + top * scale - inset,
    left: frame.left + left * scale - inset + (isFixed ? 20 : 0) - (isRightPage ? window.innerWidth / 2 : 0),
    width: (right - left) * scale,
    height: (bottom - top) * scale,
    screenWidth: width,
    sectionHeight: height,
    chapterDocIndex: view.text.index,
    scale: 1,
    offsetTop: 0,
    offsetLeft: 0,
  };
}
