// Parses XML from servers. Elements are found by their local names; namespaces are ignored.

import type { Document, Element } from "@xmldom/xmldom";
import { tooLarge } from "@/device/largest";

/** Elements and attributes, each of which takes a kilobyte. The listing of a folder with 50,000 files has fewer. */
const MOST_NODES = 1_000_000;

/** The parser's time grows with the square of the depth. No feed or listing comes near. */
const MOST_DEPTH = 500;

/**
 * Rejects if the XML is incomplete or invalid. Custom entities are rejected, not expanded, which prevents entity
 * expansion attacks.
 */
export async function parseXml(text: string): Promise<Document> {
  if (hasMoreNodes(text)) throw tooLarge("The XML document");
  if (isDeep(text)) throw new Error("The XML is nested too deeply");
  const { DOMParser, onErrorStopParsing } = await import("@xmldom/xmldom");
  return new DOMParser({ onError: onErrorStopParsing }).parseFromString(text.trim(), "application/xml");
}

function hasMoreNodes(text: string): boolean {
  let nodes = 0;
  // The shortest element has four characters.
  if (text.length > 4 * MOST_NODES) for (const _ of text.matchAll(/<[^/!?]|=["']/g)) nodes++;
  return nodes > MOST_NODES;
}

function isDeep(text: string): boolean {
  let depth = 0;
  for (let at = text.indexOf("<"); at >= 0 && depth <= MOST_DEPTH; at = text.indexOf("<", at + 1)) {
    const isComment = text.startsWith("<!--", at);
    const end = text.indexOf(isComment ? "-->" : text.startsWith("<![CDATA[", at) ? "]]>" : ">", at);
    if (end < 0) return false;
    if (text[at + 1] === "/") depth--;
    else if (!/[!?]/.test(text[at + 1] ?? "") && text[end - 1] !== "/") depth++;
    at = end;
  }
  return depth > MOST_DEPTH;
}

/** All descendants with this name, in document order. */
export const elementsIn = (parent: Document | Element, name: string): Element[] => [
  ...parent.getElementsByTagNameNS("*", name),
];

/** The text of the first descendant with this name; "" if there is none. */
export const textIn = (parent: Document | Element, name: string): string =>
  elementsIn(parent, name)[0]?.textContent ?? "";
