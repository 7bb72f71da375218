// Text selection by mouse, touch or keyboard. The app is told only of completed selections. Dragging the
// selection handles on a phone causes no touch events, so a selection is complete when it has not changed
// for a moment and no button is pressed.

import { splitSentences } from "../../src/kit/text/sentences";
import type { Feature } from "../feature";
import { FixedReader } from "../fixedReader";
import { post } from "../host";
import type { SelectionPosition } from "../protocol";
import type { Reader } from "../reader";
import { tighten } from "../text/find";
import { joinPages } from "../text/pageEnds";
import { paragraphsOf, readAloud } from "../text/paragraphs";
import type { SectionText } from "../text/sectionText";
import type { PageView } from "../view/pageView";
import type { NoteRange } from "./notes";
import { PageSelection, partsOf } from "./pageSelection";
import { readSelection, type Selected, type SelectedPart } from "./selected";
import { SelectionReach } from "./selectionReach";

/**
 * In milliseconds. It is waited after a change with no button pressed, and after a release that
 * drew nothing, which leaves time for a third click.
 */
const restTime = 300;

/**
 * Changes and releases only start the timer; report then reads the selection and tells the app.
 * The value told last is kept, so that a later change can withdraw it and an unchanged selection
 * is not told twice.
 */
export function selection(reader: Reader): Feature {
  /** The selection that the app was last told of. */
  let told: Selected | null = null;
  // The page in which a selection was last found. It changes only when another page has one, so an
  // empty selection elsewhere does not end this one.
  let owner: PageView | undefined;
  let isHeld = false;
  let rest: ReturnType<typeof setTimeout> | undefined;
  // Without a fixed reader this is undefined: the calls on it do nothing, and the browser's own
  // selection in the owner counts.
  const pages = reader instanceof FixedReader ? new PageSelection(reader) : undefined;
  const reach = new SelectionReach(reader, pages);

  const selected = () => pages?.selected ?? (owner ? readSelection(owner) : null);
  // Forgets what was told before removing the ranges, so the change event that follows finds
  // nothing to withdraw and posts no "selection-change".
  const clear = () => {
    clearTimeout(rest);
    told = null;
    pages?.clear();
    owner?.document.getSelection()?.removeAllRanges();
  };
  const dismiss = ({ text }: Selected) => {
    clear();
    post({ event: "select-text-after-touch", selectedText: text });
  };

  // Trims first, since that can move the ends, and reads the selection afterwards. Setting told
  // before the wait makes it a token: if the selection changes or is cleared meanwhile, told is
  // another value and the outdated result is dropped.
  const report = async () => {
    if (owner) reach.trim(owner);
    const now = selected();
    if (!now || isSame(now, told)) return;
    told = now;
    const parts = await partsOf(now, reader);
    const [first] = parts;
    if (!first || told !== now) return;
    post({
      event: "select-text",
      selectedText: parts.map(({ text }) => text).reduce(joinPages),
      sentence: sentenceAt(first.source, first.start),
      range: rangeOf(parts),
      position: positionOf(reader, now.view, first.source.index),
      bookLocation: reader.locations.describe(first.source, first.start, false),
    });
  };

  const watchChanges = (view: PageView) => {
    if (view.isEmpty) return;
    pages?.heed(view);
    // An empty selection matters only in the owner. There it means that the selection is gone, so
    // the range seen so far must not limit the next one.
    if (readSelection(view)) owner = view;
    else if (owner !== view) return;
    else reach.forget();
    const now = selected();
    clearTimeout(rest);
    // Compared by value, because each reading makes a new object. A change event that leaves the
    // offsets as they were withdraws nothing.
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
      if (view) pages?.heed(view);
      if (view && readSelection(view)) owner = view;
      return selected();
    };
    const options = { capture: true, signal };
    let before: Selected | null = null;
    let pressed = { x: 0, y: 0 };
    const press = ({ screenX, screenY }: PointerEvent) => {
      isHeld = true;
      pressed = { x: screenX, y: screenY };
      clearTimeout(rest);
      // Taken in the capture phase, before the browser acts on the press, so that the click can
      // tell an old selection from one just made.
      before = look();
    };
    const release = ({ screenX, screenY }: PointerEvent) => {
      isHeld = false;
      clearTimeout(rest);
      // A pointer that moved 3 across and 4 down has gone 5 pixels and is reported without delay;
      // 2 and 2 give about 2.8, which counts as a click and waits.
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
        // A selection made by this very press has no predecessor and stays. An old one is
        // dismissed if it is gone or unchanged, except on a third click, which may select a
        // paragraph that is just the word already selected.
        if (before && (!now || (isSame(now, before) && event.detail < 3))) dismiss(before);
        before = null;
      },
      options,
    );
  };
  const closing = new AbortController();
  watchPresses(document, undefined, closing.signal);
  pages?.watch(document, undefined, closing.signal);

  return {
    attach: (view) => {
      view.document.addEventListener("selectionchange", () => watchChanges(view));
      watchPresses(view.document, view);
      pages?.watch(view.document, view);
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
        // The default is prevented only if the key was handled, or the browser would extend the
        // selection a second time.
        if (event.shiftKey && reader.view === view && reach.extend(view, event)) {
          event.stopImmediatePropagation();
          event.preventDefault();
        }
      });
    },
    decorate: (view) => pages?.decorate(view),
    moved: (view) => {
      const now = selected();
      if (!now) return;
      const shown = view.shownRange();
      // A selection over several pages stays while any shown page holds part of it. Otherwise the
      // ranges must overlap: 100 to 120 is dismissed on a page that starts at 120.
      const isShown = now.ends
        ? reader.views.some((page) => readSelection(page))
        : now.view === view && now.start < shown.end && now.end > shown.start;
      if (!isShown) dismiss(now);
      else if (!now.ends) reach.moved(view);
    },
    close: () => {
      clearTimeout(rest);
      reach.close();
      pages?.close();
      closing.abort();
    },
    operations: { clearSelection: clear },
  };
}

/**
 * Two nulls are the same, and null differs from any selection because its view is undefined. The
 * ends are compared by identity.
 */
function isSame(one: Selected | null, other: Selected | null): boolean {
  const keys = ["view", "start", "end", "ends"] as const;
  return keys.every((key) => one?.[key] === other?.[key]);
}

function rangeOf(parts: SelectedPart[]): NoteRange | undefined {
  const [first, ...rest] = parts.map(({ source, start, end, words }) => ({
    section: source.index,
    start,
    end,
    length: source.length,
    words,
  }));
  // The first part carries the others in rest, which is left out for a single part. No parts give
  // undefined.
  return first && { ...first, ...(rest.length && { rest }) };
}

/** The sentence as read-aloud splits it, so that reading can start there. */
function sentenceAt(text: SectionText, offset: number): string {
  const span = paragraphsOf(text).findLast(({ start }) => start <= offset);
  if (!span) return "";
  const paragraph = readAloud(text, span);
  // Both lengths are counted in tightened text, so that they can be compared. With sentences of 10
  // and 15 characters and 10 before the offset, the first ends at 10, which is not beyond it, and
  // the second is returned.
  const before = tighten(readAloud(text, { start: span.start, end: offset })).length;
  const all = tighten(paragraph);
  let end = 0;
  for (const sentence of splitSentences(paragraph)) {
    const own = tighten(sentence);
    // The search starts at the previous end, so a repeated sentence is not found at its earlier
    // place. If it is not found, the -1 gives way to that end.
    end = Math.max(all.indexOf(own, end), end) + own.length;
    if (end > before) return sentence;
  }
  return paragraph;
}

/**
 * The bounding box of the visible selection. The app adds the page margins and, for a right-hand
 * page, half the width of the window.
 */
function positionOf(reader: Reader, view: PageView, section: number): SelectionPosition {
  const { inset, width, height, mode } = reader.geometry;
  const frame = view.frame.getBoundingClientRect();
  const { scale } = view;
  // Client rectangles are in the page's own unscaled pixels. Those outside the frame belong to
  // text that is not shown and would stretch the box.
  const rects = [...(view.document.getSelection()?.getRangeAt(0).getClientRects() ?? [])].filter(
    ({ left, right, top, bottom }) =>
      right > 0 && bottom > 0 && left < view.frame.clientWidth && top < view.frame.clientHeight,
  );
  const left = Math.max(0, Math.min(...rects.map((rect) => rect.left)));
  const top = Math.max(0, Math.min(...rects.map((rect) => rect.top)));
  const right = Math.min(view.frame.clientWidth, Math.max(...rects.map((rect) => rect.right)));
  const bottom = Math.min(view.frame.clientHeight, Math.max(...rects.map((rect) => rect.bottom)));
  const isFixed = reader.book.layout === "pre-paginated";
  const isRightPage = isFixed && mode === "double" && section % 2 === 1;
  // Only the offsets inside the frame are scaled, as the frame's own position is already in window
  // pixels: a frame at 50 with a selection at 10 and scale 2 gives 70, before the inset is taken
  // off. The scale is therefore told as 1.
  return {
    top: frame.top + top * scale - inset,
    left: frame.left + left * scale - inset + (isFixed ? 20 : 0) - (isRightPage ? window.innerWidth / 2 : 0),
    width: (right - left) * scale,
    height: (bottom - top) * scale,
    screenWidth: width,
    sectionHeight: height,
    chapterDocIndex: section,
    scale: 1,
    offsetTop: 0,
    offsetLeft: 0,
  };
}
