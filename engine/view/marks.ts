// Wraps parts of the visible text in elements. That only splits text nodes, so the offsets in the book's text stay
// valid however many marks there are.

import { blockOf, type Span } from "../text/blocks";
import { isText, ownMark, type UnitList } from "../text/sectionText";
import type { PageView } from "./pageView";

/** Tag name of the marks. It is no `span`, because the app's sheet gives those a font size. */
const tag = "pavrik-mark";

/**
 * Wraps the visible parts of these spans, each text node in an element of its own. `decorate` sets the classes and
 * attributes of each mark. Spans must not overlap.
 */
export function addMarks<S extends Span>(
  view: PageView,
  spans: S[],
  decorate: (mark: HTMLElement, span: S) => void,
): HTMLElement[] {
  const made: HTMLElement[] = [];
  const selectAgain = keepSelection(view);
  const list = view.units;
  const { piece } = view;
  const open = spans
    .filter((span) => span.start < piece.end && span.end > Math.max(piece.start, span.start))
    .sort((a, b) => a.start - b.start);
  const mark = (span: S) => {
    const element = view.document.createElement(tag);
    decorate(element, span);
    made.push(element);
    return element;
  };
  let first = 0;
  let lastFormula: Element | null = null;
  for (let i = list.indexAt(open[0]?.start ?? 0); i < list.units.length && first < open.length; i++) {
    const unit = list.units[i];
    const start = list.starts[i] ?? 0;
    if (!unit) break;
    const end = start + (isText(unit) ? unit.length : 1);
    const span = open[first];
    if (span && span.start < end && isText(unit) && !isBetweenBlocks(unit)) {
      const formula = formulaOf(unit);
      if (!formula) takeApart(unit, start, open, first, mark);
      else if (formula !== lastFormula && isWithin(formula, span, list)) wrap(formula, mark(span));
      lastFormula = formula;
    }
    while ((open[first]?.end ?? Number.POSITIVE_INFINITY) <= end) first++;
  }
  if (made.length) {
    view.changed();
    selectAgain();
  }
  return made;
}

/** The browser loses the selection when its text nodes are split or moved. The returned function restores it. */
function keepSelection(view: PageView): () => void {
  const chosen = view.document.getSelection();
  if (!chosen?.rangeCount || chosen.isCollapsed) return () => undefined;
  const spanOf = ({ startContainer, startOffset, endContainer, endOffset }: Range): Span => ({
    start: view.units.offsetOf(startContainer, startOffset),
    end: view.units.offsetOf(endContainer, endOffset),
  });
  const { start, end } = spanOf(chosen.getRangeAt(0));
  return () => {
    const now = chosen.rangeCount ? spanOf(chosen.getRangeAt(0)) : null;
    if (start >= end || (now?.start === start && now.end === end)) return;
    chosen.removeAllRanges();
    chosen.addRange(view.rangeOf(start, end));
  };
}

/** Wraps all spans of one text node at a time, since a chapter may have thousands. */
function takeApart<S extends Span>(
  text: Text,
  start: number,
  spans: S[],
  first: number,
  mark: (span: S) => HTMLElement,
): void {
  const parts: (string | Node)[] = [];
  let done = 0;
  for (let i = first; i < spans.length; i++) {
    const span = spans[i];
    if (!span || span.start >= start + text.length) break;
    const from = Math.max(0, span.start - start);
    const to = Math.min(text.length, span.end - start);
    if (to - from === text.length) {
      wrap(withReplacement(text), mark(span));
      return;
    }
    if (from > done) parts.push(text.data.slice(done, from));
    const element = mark(span);
    element.append(text.data.slice(from, to));
    parts.push(element);
    done = to;
  }
  if (done < text.length) parts.push(text.data.slice(done));
  text.replaceWith(...parts);
}

function wrap(node: Text | Element, mark: HTMLElement): void {
  node.replaceWith(mark);
  mark.append(node);
}

/** The formula that contains a text node, if any. Additional elements would break the formula. */
export function formulaOf({ parentElement }: Node): Element | null {
  const isFormula = parentElement?.namespaceURI === "http://www.w3.org/1998/Math/MathML";
  return isFormula ? parentElement.closest("math") : null;
}

function isWithin(formula: Element, span: Span, units: UnitList): boolean {
  const text = formula.textContent ?? "";
  const start = units.offsetOf(formula, 0) + text.length - text.trimStart().length;
  return span.start <= start && span.end >= start + text.trim().length;
}

/** Like `addMarks`, but `decorate` gets all marks of a span together: a span across several elements has several. */
export function addMarkGroups<S extends Span>(
  view: PageView,
  spans: S[],
  decorate: (marks: [HTMLElement, ...HTMLElement[]], span: S) => void,
): HTMLElement[] {
  const groups = new Map<S, HTMLElement[]>();
  const made = addMarks(view, spans, (mark, span) => {
    const group = groups.get(span);
    if (group) group.push(mark);
    else groups.set(span, [mark]);
  });
  for (const [span, [first, ...rest]] of groups) if (first) decorate([first, ...rest], span);
  return made;
}

/** Inserts empty elements of the engine before the characters at these offsets. */
export function insertMarks(view: PageView, offsets: number[], className: string): void {
  const { units } = view;
  for (const offset of [...offsets].sort((a, b) => b - a)) {
    if (offset <= view.piece.start || offset >= view.piece.end) continue;
    const index = units.indexAt(offset);
    const unit = units.units[index];
    const inner = offset - (units.starts[index] ?? 0);
    if (!unit || !isText(unit) || formulaOf(unit)) continue;
    const mark = view.document.createElement(tag);
    mark.className = className;
    mark.setAttribute(ownMark, "");
    unit.parentNode?.insertBefore(mark, inner > 0 ? unit.splitText(inner) : unit);
  }
  if (offsets.length) view.changed();
}

export function removeMarks(view: PageView, marks: Iterable<Element>): void {
  const selectAgain = keepSelection(view);
  for (const mark of marks) {
    const parent = mark.parentNode;
    mark.replaceWith(...mark.childNodes);
    parent?.normalize();
  }
  view.changed();
  selectAgain();
}

/** The replacement for a word is drawn beside the hidden original. A mark must enclose both to be visible. */
function withReplacement(text: Text): Text | Element {
  const parent = text.parentElement;
  const isWhole = parent?.childNodes.length === 1 && parent.dataset.pavrikReplacement !== undefined;
  return isWhole ? parent : text;
}

/** White space between paragraphs or table cells is not displayed and gets no marks. */
function isBetweenBlocks(text: Text): boolean {
  if (text.data.trim()) return false;
  return [text.previousSibling, text.nextSibling].some(
    (node) => node?.nodeType === 1 && blockOf(node) === node,
  );
}
