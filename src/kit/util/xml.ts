// XML that a server has sent. Names count without their namespace.

import type { Document, Element } from "@xmldom/xmldom";

/** Rejects for what breaks off or is no XML. Entities of a document's own are refused, not expanded. */
export async function parseXml(text: string): Promise<Document> {
  const { DOMParser, onErrorStopParsing } = await import("@xmldom/xmldom");
  return new DOMParser({ onError: onErrorStopParsing }).parseFromString(text.trim(), "application/xml");
}

/** At any depth, in the document's order. */
export const elementsIn = (parent: Document | Element, name: string): Element[] => [
  ...parent.getElementsByTagNameNS("*", name),
];

/** Of the first such element; empty when there is none. */
export const textIn = (parent: Document | Element, name: string): string =>
  elementsIn(parent, name)[0]?.textContent ?? "";
