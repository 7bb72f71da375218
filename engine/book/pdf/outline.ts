// Resolves the destinations of a PDF's outline and links.

import type { PDFDocumentProxy } from "pdfjs-dist/legacy/build/pdf.mjs";
import type { OutlineEntry } from "../../protocol";

type Told = Awaited<ReturnType<PDFDocumentProxy["getOutline"]>>;

/** Empty if the file has no readable outline. */
export async function outlineOf(document: PDFDocumentProxy): Promise<OutlineEntry[]> {
  const read = async (items: Told): Promise<OutlineEntry[]> => {
    const entries = items.map(async ({ title, dest, items: below }) => {
      const [own, children] = await Promise.all([pageOf(document, dest), read(below)]);
      const pageIndex = own ?? children[0]?.pageIndex;
      return pageIndex === undefined
        ? []
        : [{ title: title.replace(/[\s\0]+/g, " ").trim(), pageIndex, children }];
    });
    return (await Promise.all(entries)).flat();
  };
  return read((await document.getOutline().catch(() => null)) ?? []);
}

/** The index of the page that a destination refers to. */
export async function pageOf(document: PDFDocumentProxy, destination: unknown): Promise<number | undefined> {
  try {
    const place = typeof destination === "string" ? await document.getDestination(destination) : destination;
    if (!Array.isArray(place)) return undefined;
    const index = Number.isInteger(place[0]) ? place[0] : await document.getPageIndex(place[0]);
    return index >= 0 && index < document.numPages ? index : undefined;
  } catch {
    return undefined;
  }
}
