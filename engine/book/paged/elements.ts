// Creates the elements of a page. Data from a file only becomes attributes and text nodes, never markup.

import type { Size } from "../../view/imageSize";
import { emptyDocument } from "../markup";

export type Attributes = Record<string, string | number | false | undefined>;
export type Child = Node | string | false | null | undefined;

/** This document has no window, so nothing in it is loaded. */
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

/** The value of a style attribute. Numbers are pixels. */
export function css(declarations: Attributes): string {
  return Object.entries(declarations)
    .filter(([, value]) => isGiven(value))
    .map(([name, value]) => `${name}:${typeof value === "number" ? `${short(value)}px` : value}`)
    .join(";");
}

export function short(value: number): string {
  return String(Number.isFinite(value) ? Number(value.toPrecision(6)) : 0);
}

/** Valid both in CSS and in SVG attributes. */
export function matrixText({ a, b, c, d, e, f }: DOMMatrix): string {
  return `matrix(${[a, b, c, d, e, f].map(short).join(",")})`;
}

/** A quoted font name without the characters that CSS would misinterpret. */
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
