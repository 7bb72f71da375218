// Parses XML from servers. Elements are found by their local names; namespaces are ignored.

import type { Document, Element } from "@xmldom/xmldom";

/**
 * Rejects if the XML is incomplete or invalid. Custom entities are rejected, not expanded, which prevents entity
 * expansion attacks.
 */
export async function parseXml(text: string): Promise<Document> {
  const { DOMParser, onErrorStopParsing } = await import("@xmldom/xmldom");
  return new DOMParser({ onError: onErrorStopParsing }).parseFromString(text.trim(), "application/xml");
}

/** All descendants with this name, in document order. */
export const elementsIn = (parent: Document | Element, name: string): Element[] => [
  ...parent.getElementsByTagNameNS("*", name),
];

/** The text of the first descendant with this name; "" if there is none. */
export const textIn = (parent: Document | Element, name: string): string =>
  elementsIn(parent, name)[0]?.textContent ?? "";
