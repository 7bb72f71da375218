// Elements around parts of the shown text. Marks only split text nodes, so the book's own text and
// every place in it stay as they are, whatever else is drawn there.

import { blockOf, type Span } from "../text/blocks";
import { isText } from "../text/sectionText";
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
  const units = view.units;
  // From the end on: splitting a node leaves everything before it where the list says it is.
  for (const span of [...spans].sort((a, b) => b.start - a.start)) {
    const start = Math.max(span.start, view.piece.start);
    const end = Math.min(span.end, view.piece.end);
    if (end <= start) continue;
    for (let i = units.indexAt(end - 1); i >= 0; i--) {
      const unit = units.units[i];
      const at = units.starts[i] ?? 0;
      if (!unit || at + (isText(unit) ? unit.length : 1) <= start) break;
      if (!isText(unit) || isBetweenBlocks(unit)) continue;
      if (end - at < unit.length) unit.splitText(end - at);
      const part = withReplacement(start > at ? unit.splitText(start - at) : unit);
      const mark = view.document.createElement(tag);
      dress(mark, span);
      part.replaceWith(mark);
      mark.append(part);
      made.unshift(mark);
    }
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
    // They come from the end on.
    const group = groups.get(span);
    if (group) group.unshift(mark);
    else groups.set(span, [mark]);
  });
  for (const [span, [first, ...rest]] of groups) if (first) dress([first, ...rest], span);
  return made;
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
