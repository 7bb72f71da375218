// Finds the blocks of a text, such as paragraphs, headings and table cells, from its markup alone.

import { isText, PICTURE, type UnitList } from "./sectionText";

export interface Span {
  start: number;
  end: number;
}

const blocks = new Set(
  "address article aside blockquote body center dd details div dl dt figcaption figure footer h1 h2 h3 h4 h5 h6 header hr li main nav ol p pre section table td th tr ul".split(
    " ",
  ),
);

export function blockOf(node: Node): Element {
  let at = node.nodeType === 1 ? (node as Element) : node.parentElement;
  while (at?.parentElement && !blocks.has(at.localName)) at = at.parentElement;
  if (!at) throw new Error("A text stands outside its document");
  return at;
}

/** The text ranges of all non-empty blocks in reading order. */
export function blockSpans(list: UnitList): Span[] {
  const spans: Span[] = [];
  let block: Element | undefined;
  for (const [i, unit] of list.units.entries()) {
    const own = blockOf(unit);
    const isBlank = !isText(unit) || !unit.data.trim();
    if (isBlank && own !== block) continue;
    const start = list.starts[i] ?? 0;
    const end = start + (isText(unit) ? unit.length : 1);
    const last = spans.at(-1);
    if (last && own === block) last.end = end;
    else spans.push({ start, end });
    block = own;
  }
  return spans;
}

/** Inserts a space into a part of the text wherever a block or a line ends. `start` is the offset of the part. */
export function setApart(list: UnitList, part: string, start: number): string {
  let text = "";
  let done = 0;
  for (let i = list.indexAt(start) + 1; i < list.units.length; i++) {
    const at = (list.starts[i] ?? 0) - start;
    if (at >= part.length) break;
    const [before, unit] = [list.units[i - 1], list.units[i]];
    if (!before || !unit || (blockOf(before) === blockOf(unit) && !list.breaks.has(i))) continue;
    text += `${part.slice(done, at)} `;
    done = at;
  }
  return text + part.slice(done);
}

/** Plain text from `offset` on: spaces between blocks, white space collapsed, no pictures. */
export function readable(list: UnitList, offset: number, length: number): string {
  let text = "";
  let block: Element | undefined;
  for (let i = list.indexAt(offset); i < list.units.length && text.length < length * 2; i++) {
    const unit = list.units[i];
    if (!unit) break;
    const own = blockOf(unit);
    if (own !== block || list.breaks.has(i)) text += " ";
    block = own;
    const data = isText(unit) ? unit.data : PICTURE;
    text += data.slice(Math.max(0, offset - (list.starts[i] ?? 0)));
  }
  return plain(text).slice(0, length).trim();
}

export function plain(text: string): string {
  return text.replace(/[\s\ufffc]+/g, " ").trim();
}
