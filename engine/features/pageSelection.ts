// Selecting on fixed pages. Each is a document of its own, with which the browser's selection ends. Here, the mouse selects
// over any number of them: every page shows its part, and the text is put together when it is asked for.

import { splitSentences } from "../../src/kit/text/sentences";
import { isFixedPage } from "../book/book";
import { FixedReader } from "../fixedReader";
import type { Reader } from "../reader";
import { plain, type Span } from "../text/blocks";
import { tightTextOf } from "../text/find";
import type { SectionText } from "../text/sectionText";
import { PageLines } from "../view/pageLines";
import type { PageView } from "../view/pageView";
import type { Point } from "../view/zoom";
import {
  type End,
  type Ends,
  linesOf,
  partOf,
  readSelection,
  type Selected,
  type SelectedPart,
  select,
  selectedSpan,
} from "./selected";

/** A press that moves less is a click. */
const clickReach = 3;
/** A pointer held this near to the upper or lower edge scrolls, or turns the page after a moment. */
const edge = 8;
const restTime = 600;
const scrollStep = 8;
const scrollTime = 16;

export class PageSelection {
  /** Undefined if the selection is on one page: then the browser knows all of it. */
  #ends: Ends | undefined;
  #pressed: Point | undefined;
  #anchor: End | undefined;
  /** The lines of the pages, measured once for each press. */
  #lines = new WeakMap<PageView, PageLines>();
  #holding: ReturnType<typeof setInterval> | undefined;
  /** The pressed element, until the mouse is moved or released. */
  #unselectable: HTMLElement | undefined;

  constructor(private readonly reader: FixedReader) {}

  /** Listens in a page or, without one, beside the pages. */
  watch(target: Document, view?: PageView, signal?: AbortSignal): void {
    const pointOf = ({ x, y }: MouseEvent) => (view ? view.inWindow({ x, y }) : { x, y });
    target.addEventListener(
      "mousedown",
      (event) => {
        this.close();
        // The browser selects whole words and paragraphs, and extends a selection on its page.
        const isPlain = event.button === 0 && event.detail < 2 && !event.shiftKey;
        this.#pressed = isPlain && !this.reader.isFlowing ? pointOf(event) : undefined;
        this.#anchor = undefined;
        this.#lines = new WeakMap();
        if (!this.#pressed || !view) return;
        const caret = target.caretRangeFromPoint(event.x, event.y);
        if (caret) target.getSelection()?.collapse(caret.startContainer, caret.startOffset);
        // The browser would select as well. It asks at the press whether there is something to be selected.
        this.#unselectable = event.target as HTMLElement;
        this.#unselectable.style.webkitUserSelect = "none";
      },
      { signal },
    );
    target.addEventListener(
      "mousemove",
      (event) => {
        this.#rest();
        const pressed = event.buttons === 1 ? this.#pressed : undefined;
        if (!pressed) return;
        const point = pointOf(event);
        if (!this.#anchor && Math.hypot(point.x - pressed.x, point.y - pressed.y) < clickReach) return;
        this.#anchor ??= this.#endAt(pressed);
        if (!this.#anchor || !plain(this.#anchor.text.text)) return;
        this.#extendTo(point);
        this.#hold(point);
      },
      { signal },
    );
    target.addEventListener("mouseup", () => this.close(), { signal });
  }

  close(): void {
    this.#rest();
    this.#pressed = undefined;
  }

  #rest(): void {
    clearInterval(this.#holding);
    if (this.#unselectable) this.#unselectable.style.webkitUserSelect = "";
    this.#unselectable = undefined;
  }

  #endAt(point: Point): End | undefined {
    const view = this.reader.strip.viewAt(point);
    if (!view) return undefined;
    const lines = this.#lines.get(view) ?? new PageLines(view);
    this.#lines.set(view, lines);
    return { text: view.text, offset: lines.offsetAt(view.inFrame(point)) };
  }

  #extendTo(point: Point): void {
    const focus = this.#endAt(point);
    if (this.#anchor && focus) this.#select(this.#anchor, focus);
  }

  #select(anchor: End, focus: End): void {
    const ends = { anchor, focus };
    this.#ends = anchor.text.index === focus.text.index ? undefined : ends;
    for (const view of this.reader.strip.views) this.#draw(view, ends);
  }

  #draw(view: PageView, ends: Ends): void {
    if (view.isEmpty) return;
    const part = partOn(view.text, ends);
    if (!part) view.document.getSelection()?.removeAllRanges();
    else if (isBackward(ends)) select(view, part.end, part.start);
    else select(view, part.start, part.end);
  }

  /** To be called when a page has been laid out. */
  decorate(view: PageView): void {
    if (this.#ends && this.reader.strip.views.includes(view)) this.#draw(view, this.#ends);
  }

  #hold(point: Point): void {
    const { strip } = this.reader;
    const { top, bottom } = strip.element.getBoundingClientRect();
    const step = point.y > bottom - edge ? 1 : point.y < top + edge ? -1 : 0;
    if (!step) return;
    const start = Date.now();
    this.#holding = setInterval(() => {
      const { before } = strip.room();
      strip.scrollBy(step * scrollStep);
      if (strip.room().before !== before) return this.#extendTo(point);
      if (strip.isScrolled || Date.now() - start < restTime) return;
      clearInterval(this.#holding);
      const [anchor, focus] = [this.#anchor, this.#endAt(point)];
      const placeIn = step > 0 ? endOfFirstWord : startOfLastWord;
      if (anchor && focus) this.reader.do(() => this.#enter(anchor, focus.text.index + step, placeIn));
    }, scrollTime);
  }

  /** Extends the selection by a key; at the end of a page, to the next one. False for a page of flowing text. */
  extend(pressed: PageView, direction: string, granularity: string): boolean {
    const { strip } = this.reader;
    if (!strip.views.includes(pressed)) return false;
    // The page with the end that moves may be another one than that with the keyboard.
    const view = this.#ends ? strip.view(this.#ends.focus.text.index) : pressed;
    if (!view) return true;
    const { text } = view;
    const chosen = view.document.getSelection();
    const endAt = (node: Node | null | undefined, offset = 0) => ({
      text,
      offset: node ? view.units.offsetOf(node, offset) : 0,
    });
    const { anchor, focus } = this.#ends ?? {
      anchor: endAt(chosen?.anchorNode, chosen?.anchorOffset),
      focus: endAt(chosen?.focusNode, chosen?.focusOffset),
    };
    const isForward = direction === "forward" || direction === "right";
    const rest = isForward ? text.text.slice(focus.offset) : text.text.slice(0, focus.offset);
    if (!rest.trim() && granularity !== "lineboundary") {
      const placeIn = isForward ? endOfFirstWord : startOfLastWord;
      this.reader.do(() => this.#enter(anchor, text.index + (isForward ? 1 : -1), placeIn));
      return true;
    }
    if (!chosen?.rangeCount) {
      const { node, offset } = view.units.pointAt(focus.offset);
      chosen?.collapse(node, offset);
    }
    chosen?.modify("extend", direction, granularity);
    if (this.#ends) this.#select(anchor, endAt(chosen?.focusNode, chosen?.focusOffset));
    return true;
  }

  /** Completes the sentence that a page breaks off, for a finger: the handles can't be drawn to another page. */
  completeSentence(view: PageView): void {
    const span = selectedSpan(view);
    if (!span || this.#ends) return;
    const anchor = { text: view.text, offset: span.start };
    this.reader.do(() => this.#enter(anchor, view.text.index + 1, endOfSentence));
  }

  /** Extends the selection to a place on another page, and shows that page. */
  async #enter(anchor: End, page: number, placeIn: (text: SectionText) => number): Promise<void> {
    const { reader } = this;
    if (!isFixedPage(reader.book, page)) return;
    const text = await reader.textOf(page);
    this.#select(anchor, { text, offset: placeIn(text) });
    const isInSight = reader.strip.isScrolled || reader.views.some((view) => view.text.index === page);
    if (!isInSight) await reader.turn(page > reader.place.section ? 1 : -1);
  }

  /** What is selected on several pages, as far as one of them shows it. Null for a selection on one page. */
  get selected(): Selected | null {
    const { reader } = this;
    if (!this.#ends) return null;
    const { focus } = this.#ends;
    const views = [reader.strip.view(focus.text.index), ...reader.views, ...reader.strip.views];
    for (const view of views) {
      const part = view && readSelection(view);
      if (part) return { ...part, ends: this.#ends };
    }
    return null;
  }

  /** To be called when the browser's selection has changed on a page: one of the user's own replaces all others. */
  heed(view: PageView): void {
    const { views } = this.reader.strip;
    if (!views.includes(view)) return;
    const own = selectedSpan(view);
    const part = this.#ends && !view.isEmpty ? partOn(view.text, this.#ends) : null;
    if (own?.start === part?.start && own?.end === part?.end) return;
    this.#ends = undefined;
    for (const other of views) if (other !== view) other.document.getSelection()?.removeAllRanges();
  }

  clear(): void {
    this.#ends = undefined;
    for (const view of this.reader.strip.views) view.document.getSelection()?.removeAllRanges();
  }
}

function isBackward({ anchor, focus }: Ends): boolean {
  return (focus.text.index - anchor.text.index || focus.offset - anchor.offset) < 0;
}

function inOrder(ends: Ends): [first: End, last: End] {
  return isBackward(ends) ? [ends.focus, ends.anchor] : [ends.anchor, ends.focus];
}

/** The part of a selection that is on this page. */
function partOn({ index, length }: SectionText, ends: Ends): Span | null {
  const [first, last] = inOrder(ends);
  if (index < first.text.index || index > last.text.index) return null;
  const start = index === first.text.index ? first.offset : 0;
  const end = index === last.text.index ? last.offset : length;
  return start < end ? { start, end } : null;
}

/** The parts of a selection in reading order. Pages without selected text have none. */
export async function partsOf(selected: Selected, reader: Reader): Promise<SelectedPart[]> {
  const { ends } = selected;
  if (!ends || !(reader instanceof FixedReader)) return [selected];
  const [first, last] = inOrder(ends);
  const parts: SelectedPart[] = [];
  for (let page = first.text.index; page <= last.text.index; page++) {
    const view = reader.strip.view(page);
    const text = await reader.textOf(page);
    const span = partOn(text, ends);
    // What is far out of sight has no frame any more.
    const part = view ? readSelection(view) : span && partOf(text, span, linesOf(text, span).text);
    if (part) parts.push({ ...part, words: part.words ?? text.text.slice(part.start, part.end) });
  }
  return parts;
}

function endOfSentence(text: SectionText): number {
  const [sentence = ""] = splitSentences(text.text, Number.POSITIVE_INFINITY);
  return tightTextOf(text).find(sentence)?.end ?? 0;
}

const endOfFirstWord = ({ text }: SectionText) => text.match(/^\s*\S*/)?.[0].length ?? 0;
const startOfLastWord = ({ text }: SectionText) => text.match(/\S*\s*$/)?.index ?? 0;
