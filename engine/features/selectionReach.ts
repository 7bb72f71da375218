// How far a selection reaches. It holds nothing that was never on show, and takes the reader along when keys or a drag
// that rests at the page's edge carry it on to another page.

import type { Reader } from "../reader";
import type { Span } from "../text/blocks";
import type { PageView } from "../view/pageView";

/** A drag that rests so long beyond the text goes on to the next page. */
const restTime = 600;
/** Of the first and the last line, this much counts as the edge. */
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
  /** The pages that were on show since the selection began. */
  #seen: (Span & { view: PageView }) | undefined;
  #rest: ReturnType<typeof setTimeout> | undefined;

  constructor(private readonly reader: Reader) {}

  attach(view: PageView): void {
    const doc = view.document;
    doc.addEventListener("mousemove", (event) => {
      clearTimeout(this.#rest);
      if (event.buttons !== 1 || !isPaged(view) || !isAtEdge(view, event)) return;
      this.#rest = setTimeout(() => this.#carryOn(view), restTime);
    });
    doc.addEventListener("mouseup", () => clearTimeout(this.#rest));
  }

  close(): void {
    clearTimeout(this.#rest);
  }

  /** To be called when another page is on show, while text is selected. */
  moved(view: PageView): void {
    const { start, end } = view.shownRange();
    const seen = this.#seen?.view === view ? this.#seen : { start, end };
    this.#seen = { view, start: Math.min(start, seen.start), end: Math.max(end, seen.end) };
  }

  /** To be called when nothing is selected any more. */
  forget(): void {
    this.#seen = undefined;
  }

  /** Keys select from the last click on, or else from the first word of the page. */
  extend(view: PageView, { key, ctrlKey, altKey }: KeyboardEvent): boolean {
    const [direction, granularity] = steps[key] ?? [];
    const chosen = view.document.getSelection();
    if (!chosen || !granularity) return false;
    const shown = view.shownRange();
    const from = focusOf(view, chosen);
    if (chosen.isCollapsed && (from < shown.start || from >= shown.end)) {
      const { node, offset } = view.units.pointAt(shown.start);
      chosen.collapse(node, offset);
    }
    const isWord = granularity === "character" && (ctrlKey || altKey);
    chosen.modify("extend", direction, isWord ? "word" : granularity);
    if (isPaged(view)) this.#follow(view);
    return true;
  }

  /** Takes out of the selection what was not on show, such as the rest of a paragraph on the next page. */
  trim(view: PageView): void {
    const chosen = view.document.getSelection();
    if (!isPaged(view) || !chosen?.anchorNode || !chosen.focusNode || chosen.isCollapsed) return;
    const seen = this.#seen?.view === view ? this.#seen : view.shownRange();
    const anchor = view.units.offsetOf(chosen.anchorNode, chosen.anchorOffset);
    const focus = focusOf(view, chosen);
    const within = (at: number, isEnd: boolean) =>
      isInSight(view, at, isEnd) ? at : Math.max(seen.start, Math.min(at, seen.end));
    const [from, to] = [within(anchor, anchor > focus), within(focus, focus > anchor)];
    if (from === anchor && to === focus) return;
    const { startContainer, startOffset, endContainer, endOffset } = view.rangeOf(
      Math.min(from, to),
      Math.max(from, to),
    );
    if (from < to) chosen.setBaseAndExtent(startContainer, startOffset, endContainer, endOffset);
    else chosen.setBaseAndExtent(endContainer, endOffset, startContainer, startOffset);
  }

  /** Turns to the page that the selection's moving end has come to. */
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

  /** Not into another chapter: a selection cannot go on there. */
  async #turn(view: PageView, step: 1 | -1): Promise<void> {
    if (!(step > 0 ? view.isAtEnd : view.isAtStart)) await this.reader.turn(step);
  }

  /** The pointer rests beyond the text. When all is selected up to there, the next word comes, and its page. */
  #carryOn(view: PageView): void {
    const chosen = view.document.getSelection();
    if (this.reader.view !== view || !chosen || chosen.isCollapsed) return;
    const { start, end } = view.shownRange();
    const focus = focusOf(view, chosen);
    const text = view.text.text;
    const isAtStart = !text.slice(start, focus).trim();
    if (!isAtStart && text.slice(focus, end).trim()) return;
    const { node, offset } = view.units.pointAt(isAtStart ? start : end);
    chosen.extend(node, offset);
    // The step before a paragraph's first word leads only out of the paragraph.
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

/** Text that is turned page by page. What scrolls, and a fixed page, shows all that can be selected. */
function isPaged(view: PageView): boolean {
  return !view.isEmpty && !view.isScrolled && view.geometry.mode !== "page";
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

/** Whether the letter at the end of a selection is on the screen: in a table, what follows may stand on this page still. */
function isInSight(view: PageView, offset: number, isEnd: boolean): boolean {
  const at = isEnd ? offset - 1 : offset;
  if (at < view.piece.start || at >= view.piece.end) return false;
  const { left, right, top, bottom, width } = view.rangeOf(at, at + 1).getBoundingClientRect();
  const { clientWidth, clientHeight } = view.frame;
  return width > 0 && right > 0 && left < clientWidth && bottom > 0 && top < clientHeight;
}
