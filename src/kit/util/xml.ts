// Parses XML from servers. Elements are found by their local names; namespaces are ignored.

import type { Document, Element } from "@xmldom/xmldom";
import { tooLarge } from "@/device/largest";

/** Elements and attributes, each of which takes a kilobyte. The listing of a folder with 50,000 files has fewer. */
const MOST_NODES = 1_000_000;

/**
 * Rejects if the XML is incomplete or invalid. Custom entities are rejected, not expanded, which prevents entity
 * expansion attacks.
 */
export async function parseXml(text: string): Promise<Document> {
  if (hasMoreNodes(text)) throw tooLarge("The XML document");
  const { DOMParser, onErrorStopParsing } = await import("@xmldom/xmldom");
  return new DOMParser({ onError: onErrorStopParsing }).parseFromString(text.trim(), "application/xml");
}

function hasMoreNodes(text: string): boolean {
  let nodes = 0;
  // The shortest element has four characters.
  if (text.length > 4 * MOST_NODES) for (const _ of text.matchAll(/<[^/!?]|=["']/g)) nodes++;
  return nodes > MOST_NODES;
}

/** All descendants with this name, in document order. */
export const elementsIn = (parent: Document | Element, name: string): Element[] => [
  ...parent.getElementsByTagNameNS("*", name),
];

/** The text of the first descendant with this name; "" if there is none. */
export const textIn = (parent: Document | Element, name: string): string =>
  elementsIn(parent, name)[0]?.textContent ?? "";
