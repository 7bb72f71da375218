// Limits the selection to text that has been visible. Extending it by keys, or by holding the
// pointer at the edge, turns the page. The handles that a finger drags cause no events but changes of the selection: it
// goes on by itself if it rests where the page breaks off a sentence.

import type { Reader } from "../reader";
import type { Span } from "../text/blocks";
import { endsSentence } from "../text/pageEnds";
import { pageStep } from "../view/geometry";
import type { PageView } from "../view/pageView";
import { offsetAtPoint } from "../view/pointedText";
import type { PageSelection } from "./pageSelection";
import { PointerEnds } from "./pointerEnds";
import { select } from "./selected";

/** After the pointer has been held beyond the text for this time, the page is turned. */
const restTime = 600;
const handleRestTime = 1_000;
/** The part of the first and last line that counts as the edge. */
const edge = 8;

const steps: Record<string, [direction: string, granularity: string]> = {
  ArrowLeft: ["left", "character"],
  ArrowRight: ["right", "character"],
  ArrowUp: ["backward", "line"],
  ArrowDown: ["forward", "line"],
  Home: ["backward", "lineboundary"],
  End: ["forward", "lineboundary"],
};

export class SelectionReach {
  /** The range of text that has been visible since the selection began. */
  #seen: (Span & { view: PageView }) | undefined;
  #rest: ReturnType<typeof setTimeout> | undefined;
  #isByFinger = false;
  /** The length of what a finger selected first, by being held still: a word, perhaps to look it up. */
  #firstLength = 0;
  /** The last visible place to which a finger has drawn the selection. */
  #touched = -1;
  readonly #pointer = new PointerEnds();

  constructor(
    private readonly reader: Reader,
    private readonly pages: PageSelection | undefined,
  ) {}

  attach(view: PageView): void {
    const doc = view.document;
    doc.addEventListener("mousedown", (event) => {
      if (!this.#isByFinger && isPaged(view)) this.#pointer.press(view, event);
    });
    doc.addEventListener("mousemove", (event) => {
      clearTimeout(this.#rest);
      if (event.buttons !== 1 || !isPaged(view)) return;
      this.#pointer.move(event);
      if (isAtEdge(view, event)) this.#rest = setTimeout(() => this.#carryOn(view), restTime);
    });
    doc.addEventListener("mouseup", () => clearTimeout(this.#rest));
    doc.addEventListener("pointerdown", ({ pointerType }) => {
      this.#isByFinger = pointerType !== "mouse";
      this.#firstLength = 0;
      this.#pointer.forget();
    });
    doc.addEventListener("keydown", () => {
      this.#isByFinger = false;
      this.#pointer.forget();
    });
    doc.addEventListener("selectionchange", () => {
      if (!this.#isByFinger) return;
      clearTimeout(this.#rest);
      const chosen = doc.getSelection();
      const focus = chosen && !view.isEmpty ? focusOf(view, chosen) : -1;
      if (isInSight(view, focus, true)) this.#touched = focus;
      const length = String(doc.getSelection()).trim().length;
      this.#firstLength ||= length;
      const isWord = length <= this.#firstLength;
      if (isWord || view.isEmpty || view.isScrolled || !isBrokenOff(view)) return;
      const goOn = () => (isPaged(view) ? this.#carryOn(view) : this.pages?.completeSentence(view));
      this.#rest = setTimeout(goOn, handleRestTime);
    });
  }

  close(): void {
    clearTimeout(this.#rest);
  }

  /** To be called after a page turn while text is selected. */
  moved(view: PageView): void {
    const { start, end } = view.shownRange();
    const seen = this.#seen?.view === view ? this.#seen : { start, end };
    this.#seen = { view, start: Math.min(start, seen.start), end: Math.max(end, seen.end) };
  }

  /** To be called when the selection is gone. */
  forget(): void {
    this.#seen = undefined;
  }

  /** Extends the selection by a key: from the last click or, without one, from the first word of the page. */
  extend(view: PageView, { key, ctrlKey, altKey }: KeyboardEvent): boolean {
    const [direction, granularity] = steps[key] ?? [];
    const chosen = view.document.getSelection();
    if (!chosen || !granularity) return false;
    const { end } = view.shownRange();
    const start = startInSight(view);
    const from = focusOf(view, chosen);
    if (chosen.isCollapsed && (from < start || from >= end)) {
      const { node, offset } = view.units.pointAt(start);
      chosen.collapse(node, offset);
    }
    const isWord = granularity === "character" && (ctrlKey || altKey);
    const by = isWord ? "word" : granularity;
    if (direction && this.pages?.extend(view, direction, by)) return true;
    chosen.modify("extend", direction, by);
    if (isPaged(view)) this.#follow(view);
    return true;
  }

  /** Removes text from the selection that was not visible, such as the rest of a paragraph on the next page. */
  trim(view: PageView): void {
    this.#pointer.mend();
    this.#pointer.forget();
    const chosen = view.document.getSelection();
    if (!isPaged(view) || !chosen?.anchorNode || !chosen.focusNode || chosen.isCollapsed) return;
    const seen = this.#seen?.view === view ? this.#seen : view.shownRange();
    const anchor = view.units.offsetOf(chosen.anchorNode, chosen.anchorOffset);
    const named = focusOf(view, chosen);
    const focus = this.#isByFinger && named < seen.start ? this.#touchedText(view, anchor, named) : named;
    const within = (at: number, isEnd: boolean) =>
      isInSight(view, at, isEnd) ? at : Math.max(seen.start, Math.min(at, seen.end));
    const [from, to] = [within(anchor, anchor > focus), within(focus, focus > anchor)];
    if (from === anchor && to === named) return;
    select(view, from, to);
  }

  /**
   * The text next to a handle that a finger has drawn beside, between or below the lines. The browser has named text at
   * the same height of an earlier page.
   */
  #touchedText(view: PageView, anchor: number, named: number): number {
    const { left, top, width, height } = view.rangeOf(named, named + 1).getBoundingClientRect();
    const away = (view.page - view.pageOf(named)) * pageStep(view.geometry, view.flow);
    const across = view.flow === "vertical" ? 0 : view.flow === "rtl" ? -away : away;
    const point = {
      x: left + width / 2 + across,
      y: top + height / 2 + (view.flow === "vertical" ? away : 0),
    };
    const found = width ? offsetAtPoint(view, point, -1) : this.#touched;
    // That page may have less text.
    return this.#touched > anchor ? Math.max(found, this.#touched) : Math.min(found, this.#touched);
  }

  /** Turns to the page with the selection's focus, the end that moves. */
  #follow(view: PageView): void {
    this.reader.do(async () => {
      const chosen = view.document.getSelection();
      if (this.reader.view !== view || !chosen || chosen.isCollapsed) return;
      if (!this.#seen) this.moved(view);
      const { start, end } = view.shownRange();
      const focus = focusOf(view, chosen);
      const text = view.text.text;
      if (text.slice(end, focus).trim() && !isInSight(view, focus, true)) await this.#turn(view, 1);
      else if (text.slice(focus, start).trim() && !isInSight(view, focus, false)) await this.#turn(view, -1);
    });
  }

  /** Does not turn into another chapter, since a selection can't extend over two documents. */
  async #turn(view: PageView, step: 1 | -1): Promise<void> {
    if (!(step > 0 ? view.isAtEnd : view.isAtStart)) await this.reader.turn(step);
  }

  /**
   * Called while the pointer is held beyond the text. If everything up to there is selected,
   * adds the next word and shows its page.
   */
  #carryOn(view: PageView): void {
    const chosen = view.document.getSelection();
    if (this.reader.view !== view || !chosen || chosen.isCollapsed) return;
    const { start, end } = view.shownRange();
    const focus = focusOf(view, chosen);
    const text = view.text.text;
    const isAtStart = !text.slice(start, focus).trim();
    if (!isAtStart && text.slice(focus, end).trim()) return;
    this.#pointer.letGo();
    const { node, offset } = view.units.pointAt(isAtStart ? start : end);
    chosen.extend(node, offset);
    // At a paragraph's boundary, the first step adds only white space.
    for (let at = isAtStart ? start : end, beyond = ""; !beyond.trim(); ) {
      chosen.modify("extend", isAtStart ? "backward" : "forward", "word");
      const next = focusOf(view, chosen);
      if (next === at) return;
      beyond = isAtStart ? text.slice(next, start) : text.slice(end, next);
      at = next;
    }
    this.#follow(view);
  }
}

/** Text that is turned page by page. In scroll mode, everything that can be selected is visible; fixed pages have `PageSelection`. */
function isPaged(view: PageView): boolean {
  return !view.isEmpty && !view.isScrolled && view.geometry.mode !== "page";
}

/** Where the visible text begins. A scrolled page with a fixed layout can lie partly above the window. */
function startInSight(view: PageView): number {
  const { start } = view.shownRange();
  const hidden = -view.frame.getBoundingClientRect().top / view.scale;
  if (view.geometry.mode !== "page" || hidden <= 0) return start;
  const { units, starts } = view.units;
  const range = view.document.createRange();
  const first = units.findIndex((unit) => {
    range.selectNode(unit);
    return unit.textContent?.trim() && range.getBoundingClientRect().top >= hidden;
  });
  return starts[first] ?? start;
}

/** Whether the selection reaches the end of the page, and its last sentence goes on. */
function isBrokenOff(view: PageView): boolean {
  const chosen = view.document.getSelection();
  if (!chosen) return false;
  const { start, end } = view.shownRange();
  const focus = focusOf(view, chosen);
  const text = view.text.text;
  if (focus <= start || text.slice(focus, end).trim()) return false;
  return !endsSentence(text.slice(start, end));
}

function isAtEdge(view: PageView, { clientX, clientY }: MouseEvent): boolean {
  const { clientWidth, clientHeight } = view.frame;
  const [across, down] = view.flow === "vertical" ? [edge, 0] : [0, edge];
  const isInside =
    clientX >= across && clientX <= clientWidth - across && clientY >= down && clientY <= clientHeight - down;
  return !isInside;
}

function focusOf(view: PageView, { focusNode, focusOffset }: Selection): number {
  return focusNode ? view.units.offsetOf(focusNode, focusOffset) : -1;
}

/**
 * Whether the character at the end of the selection is visible. In a table, text
 * that follows may still be on this page.
 */
function isInSight(view: PageView, offset: number, isEnd: boolean): boolean {
  const at = isEnd ? offset - 1 : offset;
  if (at < view.piece.start || at >= view.piece.end) return false;
  const { left, right, top, bottom, width } = view.rangeOf(at, at + 1).getBoundingClientRect();
  const { clientWidth, clientHeight } = view.frame;
  return width > 0 && right > 0 && left < clientWidth && bottom > 0 && top < clientHeight;
}
