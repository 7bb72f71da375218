// XML that a server has sent. Names count without their namespace.

import { DOMParser, type Document, type Element, onErrorStopParsing } from "@xmldom/xmldom";

/** Throws for what breaks off or is no XML. Entities of a document's own are refused, not expanded. */
export function parseXml(text: string): Document {
  return new DOMParser({ onError: onErrorStopParsing }).parseFromString(text.trim(), "application/xml");
}

/** At any depth, in the document's order. */
export const elementsIn = (parent: Document | Element, name: string): Element[] => [
  ...parent.getElementsByTagNameNS("*", name),
];

/** Of the first such element; empty when there is none. */
export const textIn = (parent: Document | Element, name: string): string =>
  elementsIn(parent, name)[0]?.textContent ?? "";
