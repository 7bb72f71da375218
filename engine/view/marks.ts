// Elements around parts of the shown text. Marks only split text nodes, so the book's own text and
// every place in it stay as they are, whatever else is drawn there.

import { blockOf, type Span } from "../text/blocks";
import { isText, ownMark } from "../text/sectionText";
import type { PageView } from "./pageView";

/** Tag of all marks: the app's sheet styles spans, and would shift the text by two pixels a mark. */
const tag = "pavrik-mark";

/**
 * Puts marks around spans of the document's own text, one for each text node, as far as they are on
 * show here. `dress` gives each mark its classes and attributes. Spans must not overlap.
 */
export function addMarks<S extends Span>(
  view: PageView,
  spans: S[],
  dress: (mark: HTMLElement, span: S) => void,
): HTMLElement[] {
  const made: HTMLElement[] = [];
  const { units, starts } = view.units;
  const { piece } = view;
  const open = spans
    .filter((span) => span.start < piece.end && span.end > Math.max(piece.start, span.start))
    .sort((a, b) => a.start - b.start);
  let first = 0;
  for (let i = view.units.indexAt(open[0]?.start ?? 0); i < units.length && first < open.length; i++) {
    const unit = units[i];
    const at = starts[i] ?? 0;
    if (!unit) break;
    const end = at + (isText(unit) ? unit.length : 1);
    if (isText(unit) && (open[first]?.start ?? end) < end && !isBetweenBlocks(unit)) {
      // Thousands of marks in a chapter: each text is taken apart only once.
      const parts: (string | Node)[] = [];
      let done = 0;
      for (let next = first; next < open.length; next++) {
        const span = open[next];
        if (!span || span.start >= end) break;
        const from = Math.max(0, span.start - at);
        const to = Math.min(unit.length, span.end - at);
        const mark = view.document.createElement(tag);
        dress(mark, span);
        made.push(mark);
        if (to - from === unit.length) {
          const whole = withReplacement(unit);
          whole.replaceWith(mark);
          mark.append(whole);
          break;
        }
        if (from > done) parts.push(unit.data.slice(done, from));
        mark.append(unit.data.slice(from, to));
        parts.push(mark);
        done = to;
      }
      if (done) unit.replaceWith(...parts, ...(done < unit.length ? [unit.data.slice(done)] : []));
    }
    while ((open[first]?.end ?? Number.POSITIVE_INFINITY) <= end) first++;
  }
  if (made.length) view.changed();
  return made;
}

/** As above, with all marks of a span at once: words that run through several elements have several. */
export function addMarkGroups<S extends Span>(
  view: PageView,
  spans: S[],
  dress: (marks: [HTMLElement, ...HTMLElement[]], span: S) => void,
): HTMLElement[] {
  const groups = new Map<S, HTMLElement[]>();
  const made = addMarks(view, spans, (mark, span) => {
    const group = groups.get(span);
    if (group) group.push(mark);
    else groups.set(span, [mark]);
  });
  for (const [span, [first, ...rest]] of groups) if (first) dress([first, ...rest], span);
  return made;
}

/** Puts empty elements of the engine's own before the characters at these offsets. */
export function insertMarks(view: PageView, offsets: number[], className: string): void {
  const { units } = view;
  for (const offset of [...offsets].sort((a, b) => b - a)) {
    if (offset <= view.piece.start || offset >= view.piece.end) continue;
    const index = units.indexAt(offset);
    const unit = units.units[index];
    const inner = offset - (units.starts[index] ?? 0);
    if (!unit || !isText(unit)) continue;
    const mark = view.document.createElement(tag);
    mark.className = className;
    mark.setAttribute(ownMark, "");
    unit.parentNode?.insertBefore(mark, inner > 0 ? unit.splitText(inner) : unit);
  }
  if (offsets.length) view.changed();
}

export function removeMarks(view: PageView, marks: Iterable<Element>): void {
  for (const mark of marks) {
    const parent = mark.parentNode;
    mark.replaceWith(...mark.childNodes);
    parent?.normalize();
  }
  view.changed();
}

/** A replaced word is seen behind its hidden text: a mark that is to show there goes around both. */
function withReplacement(text: Text): Text | Element {
  const parent = text.parentElement;
  const isWhole = parent?.childNodes.length === 1 && parent.dataset.pavrikReplacement !== undefined;
  return isWhole ? parent : text;
}

/** Blanks between paragraphs or table cells are no text to draw on. */
function isBetweenBlocks(text: Text): boolean {
  if (text.data.trim()) return false;
  return [text.previousSibling, text.nextSibling].some(
    (node) => node?.nodeType === 1 && blockOf(node) === node,
  );
}
