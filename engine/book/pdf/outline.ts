// Resolves the destinations of a PDF's outline and links.

import type { PDFDocumentProxy } from "pdfjs-dist/legacy/build/pdf.mjs";
import type { OutlineEntry } from "../../protocol";
import { pageHref } from "../pageList";

type Told = Awaited<ReturnType<PDFDocumentProxy["getOutline"]>>;

export type Destination = Pick<OutlineEntry, "pageIndex" | "point">;

/** Empty if the file has no readable outline. */
export async function outlineOf(document: PDFDocumentProxy): Promise<OutlineEntry[]> {
  const read = async (items: Told): Promise<OutlineEntry[]> => {
    const entries = items.map(async ({ title, dest, items: below }) => {
      const [own, children] = await Promise.all([destinationOf(document, dest), read(below)]);
      const { pageIndex, point } = own ?? children[0] ?? {};
      return pageIndex === undefined
        ? []
        : [{ title: title.replace(/[\s\0]+/g, " ").trim(), pageIndex, ...(point && { point }), children }];
    });
    return (await Promise.all(entries)).flat();
  };
  return read((await document.getOutline().catch(() => null)) ?? []);
}

/** The page that a destination refers to and, if it names one, the point on the page. */
export async function destinationOf(
  document: PDFDocumentProxy,
  destination: unknown,
): Promise<Destination | undefined> {
  try {
    const place = typeof destination === "string" ? await document.getDestination(destination) : destination;
    if (!Array.isArray(place)) return undefined;
    const pageIndex = Number.isInteger(place[0]) ? place[0] : await document.getPageIndex(place[0]);
    if (!(pageIndex >= 0 && pageIndex < document.numPages)) return undefined;
    const point = pointOf(place);
    return { pageIndex, ...(point && { point }) };
  } catch {
    return undefined;
  }
}

/** The upper left corner of what the window should show. Many destinations only ask for the whole page. */
function pointOf([, kind, ...numbers]: unknown[]): string | undefined {
  const name = kind && typeof kind === "object" ? Reflect.get(kind, "name") : undefined;
  const [first, second, , top] = numbers;
  const [x, y] =
    name === "XYZ"
      ? [first, second]
      : name === "FitR"
        ? [first, top]
        : /^FitB?H$/.test(name)
          ? [0, first]
          : [];
  return typeof y === "number" ? [Number(x) || 0, y].map(Math.round).join() : undefined;
}

const prefix = "at=";

export const destinationHref = ({ pageIndex, point }: Destination) =>
  pageHref(pageIndex) + (point ? `#${prefix}${point}` : "");

/** The point that the fragment of such an address names. */
export function pointIn(id: string): [x: number, y: number] | undefined {
  const [x = Number.NaN, y = Number.NaN] = id.startsWith(prefix)
    ? id.slice(prefix.length).split(",").map(Number)
    : [];
  return Number.isFinite(x + y) ? [x, y] : undefined;
}
