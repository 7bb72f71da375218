// Distinguishes footnotes from other links. Newer books mark them; in others, the link's
// text and its position have to tell.

import { blockOf } from "./blocks";
import { markedTypes } from "./markedTypes";
import { isText } from "./sectionText";

const noteType = /\b(foot|end|rear)?note\b/;
/** A number, a letter or an asterisk, with or without brackets. */
const sign = /^[^\p{L}\p{N}]*(\p{N}{1,4}|\p{L}|[ivx]{1,5}|注|註)?[^\p{L}\p{N}]*$/iu;

/** The footnote that a link refers to, as simple HTML; null for a link to a place in the book. */
export function footnoteOf(link: Element, target: Element): string | null {
  if (isPrintedPage(target)) return null;
  const typed = target.closest("aside, li, div, p, section, dd, td, span, a");
  const isTyped =
    markedTypes(link).includes("noteref") || (typed !== null && noteType.test(markedTypes(typed)));
  if (!isTyped && !isSign(link)) return null;
  const note = noteAt(target);
  if (!note || (!isTyped && !beginsWith(note, target))) return null;
  return markupOf(note).trim() || null;
}

/** An index links to the pages of the printed edition, whose starts are marked in the text. */
function isPrintedPage(target: Element): boolean {
  return markedTypes(target).includes("pagebreak") || /^(page|pg)[-_]?[\divxlc]+$/i.test(target.id);
}

/**
 * A footnote's number follows a word. At the start of a line, it is the number of a
 * heading, or the link back from a note.
 */
function isSign(link: Element): boolean {
  const text = link.textContent ?? "";
  if (text.trim().length > 20 || !sign.test(text.trim()) || (!text.trim() && !link.querySelector("img")))
    return false;
  return Boolean(textBefore(blockOf(link), link).trim());
}

/**
 * Whether a text is part of a footnote's mark, such as "10" after a word. `before` is the text that precedes it in its
 * paragraph. A cross-reference such as "page 10" follows a space or a bracket, unless it is raised.
 */
export function isNoteMark(unit: Node, before: string): boolean {
  if (!isText(unit) || unit.length > 20 || !before) return false;
  const link = unit.parentElement?.closest("a[href]");
  const raised = unit.parentElement?.closest("sup");
  const mark = raised ?? link;
  if (!mark || !sign.test(mark.textContent?.trim() ?? "")) return false;
  if (raised) return Boolean(link ?? raised.querySelector("a[href]"));
  return markedTypes(mark).includes("noteref") || /[^\s\p{Ps}\p{Pd}/]$/u.test(before);
}

function noteAt(target: Element): Element | null {
  const typed = target.closest("aside, li, div, p, section, dd, td");
  if (typed && noteType.test(markedTypes(typed))) return typed;
  let block = blockOf(target);
  if (block.localName === "td") return block.closest("tr") ?? block;
  // The link's target may be an empty element before its note.
  if (block.localName === "dt" || !block.textContent?.trim()) block = block.nextElementSibling ?? block;
  const isChapter = block.localName === "body" || block.querySelector("h1, h2, h3, h4, h5, h6") !== null;
  return isChapter || /^h[1-6]$/.test(block.localName) ? null : block;
}

function beginsWith(note: Element, target: Element): boolean {
  return !note.contains(target) || !textBefore(note, target).replace(/[^\p{L}]+/gu, "");
}

function textBefore(block: Element, element: Element): string {
  const range = block.ownerDocument.createRange();
  range.setStart(block, 0);
  range.setEndBefore(element === block ? (block.firstChild ?? block) : element);
  return range.toString();
}

const kept = new Set(["b", "em", "i", "strong", "sub", "sup"]);
const lines = new Set(["br", "blockquote", "dd", "div", "li", "p", "td", "tr"]);
const dropped = new Set(["rp", "rt", "script", "style", "template"]);

/** Text and emphasis without any attributes, with a line for each paragraph. */
function markupOf(node: Node): string {
  if (isText(node)) {
    const text = node.data.replace(/\s+/g, " ");
    return text.replace(/&/g, "&amp;").replace(/</g, "&lt;").replace(/>/g, "&gt;");
  }
  const name = node.nodeName.toLowerCase();
  if (dropped.has(name) || (name === "a" && !/[\p{L}\p{N}]/u.test(node.textContent ?? ""))) return "";
  const inner = [...node.childNodes].map(markupOf).join("");
  if (kept.has(name)) return `<${name}>${inner}</${name}>`;
  return lines.has(name) ? `${inner.trim()}\n` : inner;
}
