// Making the elements of a page. What a file says goes into attributes and text nodes, never into markup.

import type { Size } from "../../view/imageSize";
import { emptyDocument } from "../markup";

export type Attributes = Record<string, string | number | false | undefined>;
export type Child = Node | string | false | null | undefined;

/** Has no window, so nothing in it loads. */
const workshop = emptyDocument();

function maker(namespace: string) {
  return (name: string, attributes: Attributes = {}, children: Child[] = []): Element => {
    const element = workshop.createElementNS(namespace, name);
    for (const [key, value] of Object.entries(attributes)) {
      if (isGiven(value)) element.setAttribute(key, typeof value === "number" ? short(value) : value);
    }
    for (const child of children) if (child) element.append(child);
    return element;
  };
}

export const html = maker("http://www.w3.org/1999/xhtml");
export const svg = maker("http://www.w3.org/2000/svg");

const isGiven = (value: Attributes[string]): value is string | number =>
  value !== undefined && value !== false && value !== "";

/** A style attribute; numbers are pixels. */
export function css(declarations: Attributes): string {
  return Object.entries(declarations)
    .filter(([, value]) => isGiven(value))
    .map(([name, value]) => `${name}:${typeof value === "number" ? `${short(value)}px` : value}`)
    .join(";");
}

export function short(value: number): string {
  return String(Number.isFinite(value) ? Number(value.toPrecision(6)) : 0);
}

/** For style sheets and drawings alike. */
export function matrixText({ a, b, c, d, e, f }: DOMMatrix): string {
  return `matrix(${[a, b, c, d, e, f].map(short).join(",")})`;
}

/** Of a font's name, what can stand in a style. */
export function fontFamily(name: string): string {
  return `"${name.replace(/[^\p{L}\p{N} ._-]/gu, "")}"`;
}

export interface Box extends Size {
  x: number;
  y: number;
}

export function pageDocument({ width, height }: Size, sheet: string, content: Child[]): Document {
  const doc = emptyDocument();
  const viewport = `width=${Math.round(width)}, height=${Math.round(height)}`;
  doc.head.append(html("meta", { name: "viewport", content: viewport }), html("style", {}, [sheet]));
  const style = css({ position: "absolute", left: 0, top: 0, width, height, overflow: "hidden" });
  doc.body.append(html("div", { style, dir: "ltr" }, content));
  return doc;
}
