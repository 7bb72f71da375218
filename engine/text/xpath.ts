// Converts places to and from KOReader's XPaths, such as "/body/DocFragment[3]/body/div/p[2]/text()[1].15".
// Fragments are numbered from 1, a step has an index only if its parent has several children of that name, and the
// offset counts collapsed white space.

import { isText, type SectionText } from "./sectionText";

export function xpathAt(text: SectionText, offset: number): string | undefined {
  const { node, offset: inner } = text.pointAt(offset);
  const steps: string[] = [];
  let at: Node | null = node;
  if (isText(node)) {
    steps.push(`text()${ordinal(node, isTextStep)}.${collapsed(node.data.slice(0, inner)).length}`);
    at = node.parentNode;
  } else {
    at = node.childNodes[inner] ?? node;
  }
  for (; at && at !== text.document.documentElement; at = at.parentNode) {
    // If a chapter is not well-formed XML, it is parsed as HTML, which reports names in upper case.
    const name = at.nodeName.toLowerCase();
    steps.unshift(`${name}${ordinal(at, (sibling) => sibling.nodeName.toLowerCase() === name)}`);
  }
  if (!steps[0]?.startsWith("body")) return undefined;
  return `/body/DocFragment[${text.index + 1}]/${steps.join("/")}`;
}

export function parseXpath(xpath: string): { section: number; steps: string[] } | null {
  const found = xpath.match(/^\/body\/DocFragment(?:\[(\d+)\])?(?:\/(.*))?$/);
  if (!found) return null;
  return { section: Number(found[1] ?? 1) - 1, steps: (found[2] ?? "").split("/").filter(Boolean) };
}

export function offsetOfXpath(text: SectionText, steps: string[]): number {
  let node: Node = text.document.documentElement;
  for (const step of steps) {
    const found = step.match(/^([^[.]+(?:\(\))?)(?:\[(\d+)\])?(?:\.(\d+))?$/);
    if (!found) break;
    const [, name = "", number = "1", point] = found;
    const isStep =
      name === "text()" ? isTextStep : (child: Node) => child.nodeName.toLowerCase() === name.toLowerCase();
    const next = [...node.childNodes].filter(isStep)[Number(number) - 1];
    if (!next) break;
    node = next;
    if (isText(next)) return text.offsetOf(next, expanded(next.data, Number(point ?? 0)));
  }
  return text.offsetOf(node, 0);
}

function isTextStep(node: Node): boolean {
  return isText(node) && Boolean(node.data.trim());
}

function ordinal(node: Node, isAlike: (sibling: Node) => boolean): string {
  let number = 1;
  for (let at = node.previousSibling; at; at = at.previousSibling) if (isAlike(at)) number++;
  if (number > 1) return `[${number}]`;
  for (let at = node.nextSibling; at; at = at.nextSibling) if (isAlike(at)) return "[1]";
  return "";
}

function collapsed(text: string): string {
  return text.replace(/^\s+/, "").replace(/\s+/g, " ");
}

/** The offset in the original text at which the collapsed text has `length` characters. */
function expanded(text: string, length: number): number {
  let count = 0;
  let at = text.length - text.trimStart().length;
  while (at < text.length && count < length) {
    count++;
    if (/\s/.test(text[at] ?? "")) while (/\s/.test(text[at + 1] ?? "")) at++;
    at++;
  }
  return at;
}
