// Long chapters are laid out in pieces of about 60,000 characters. Only the text decides where a piece ends, never
// fonts or window sizes, so the pieces are the same on every device.

import { blockOf, type Span } from "../text/blocks";
import { isText, type SectionText } from "../text/sectionText";

const pieceLength = 60_000;
const reach = 15_000;
export function cutPieces(text: SectionText): Span[] {
  const cuts = [0];
  for (;;) {
    const last = cuts[cuts.length - 1] ?? 0;
    if (text.length - last < pieceLength + reach) break;
    const cut = afterFormula(text, bestCut(text, last + pieceLength));
    if (cut >= text.length) break;
    cuts.push(cut);
  }
  return cuts.map((start, i) => ({ start, end: cuts[i + 1] ?? text.length }));
}

/** A formula must not be split. */
function afterFormula(text: SectionText, cut: number): number {
  const formula = text.units[text.indexAt(cut)]?.parentElement?.closest("math");
  if (!formula || text.offsetOfElement(formula) === cut) return cut;
  return text.offsetOf(formula, formula.childNodes.length);
}

function bestCut(text: SectionText, target: number): number {
  let best = -1;
  let bestCost = Number.POSITIVE_INFINITY;
  const first = Math.max(1, text.indexAt(target - reach));
  for (let i = first; i < text.units.length; i++) {
    const at = text.starts[i] ?? 0;
    if (at > target + reach) break;
    const unit = text.units[i];
    const before = text.units[i - 1];
    if (!unit || !before || at < target - reach || (isText(unit) && !unit.data.trim())) continue;
    const block = blockOf(unit);
    // The rows of a table should stay in one piece.
    if (block === blockOf(before) || block.closest("table, li, figure, pre, dl")) continue;
    const heading = /^h[1-6]$/.test(block.localName) && !/^h[1-6]$/.test(blockOf(before).localName);
    const cost = Math.abs(at - target) + (heading ? 0 : reach);
    if (cost < bestCost) {
      bestCost = cost;
      best = startWithSpace(text, i);
    }
  }
  return best > 0 ? best : textCut(text, target);
}

/** White space before a block belongs to it, so that the piece starts with the block's own element. */
function startWithSpace(text: SectionText, index: number): number {
  let i = index;
  for (; i > 1; i--) {
    const before = text.units[i - 1];
    if (!before || !isText(before) || before.data.trim()) break;
  }
  return text.starts[i] ?? 0;
}

/** Splits a very long paragraph: at the end of a line, or else of a sentence, or else of a word. */
function textCut(text: SectionText, target: number): number {
  const near = text.slice(target, target + reach);
  for (const end of [/\n\s*/, /[.!?。！？]["'”’]?\s*/, /\s+/]) {
    const found = near.match(end);
    if (found?.index !== undefined) return target + found.index + found[0].length;
  }
  const low = near.charCodeAt(0);
  return low >= 0xdc00 && low < 0xe000 ? target + 1 : target;
}

/** Copies the part of the book's tree that contains this text, including its ancestors. */
export function copyPiece(text: SectionText, piece: Span): DocumentFragment {
  const doc = text.document;
  const range = doc.createRange();
  range.selectNodeContents(text.root);
  if (piece.start > 0) setBoundary(text, piece.start, (node, offset) => range.setStart(node, offset));
  if (piece.end < text.length) setBoundary(text, piece.end, (node, offset) => range.setEnd(node, offset));
  let content: Node = range.cloneContents();
  let parent: Node | null = range.commonAncestorContainer;
  if (isText(parent)) parent = parent.parentNode;
  for (; parent && parent !== text.root; parent = parent.parentNode) {
    const shallow = parent.cloneNode(false);
    shallow.appendChild(content);
    content = shallow;
  }
  if (content.nodeType === 11) return content as DocumentFragment;
  const fragment = doc.createDocumentFragment();
  fragment.append(content);
  return fragment;
}

/** Moves a boundary out of all elements that begin at it, so that the copy contains no empty elements. */
function setBoundary(text: SectionText, offset: number, set: (node: Node, offset: number) => void): void {
  const point = text.pointAt(offset);
  if (isText(point.node) && point.offset > 0) {
    set(point.node, point.offset);
    return;
  }
  let node = isText(point.node) ? point.node : (point.node.childNodes[point.offset] ?? point.node);
  while (node.parentNode && node.parentNode !== text.root && !node.previousSibling) node = node.parentNode;
  const parent = node.parentNode ?? text.root;
  set(parent, Array.prototype.indexOf.call(parent.childNodes, node));
}
