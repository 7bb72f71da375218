// The size that a fixed-layout page is designed for.

import { type Size, sizeMark } from "./imageSize";

export function pageSize(doc: Document): Size | null {
  const drawing = soleDrawing(doc.querySelector("body"));
  return viewportOf(doc) ?? (drawing && drawingSize(drawing));
}

function viewportOf(doc: Document): Size | null {
  const content = doc.querySelector('meta[name="viewport" i]')?.getAttribute("content") ?? "";
  return sizeFrom(content.match(/width\s*=\s*([\d.]+)/i)?.[1], content.match(/height\s*=\s*([\d.]+)/i)?.[1]);
}

/** Some pages ask for the device's width instead of a size of their own. */
export function isMadeForScreen(doc: Document): boolean {
  const content = doc.querySelector('meta[name="viewport" i]')?.getAttribute("content") ?? "";
  return /width\s*=\s*device-width/i.test(content);
}

/** Webtoons consist of pictures many screens high, to be scrolled through. */
export const isStrip = ({ width, height }: Size): boolean => height > 2 * width;

function soleDrawing(root: Element | DocumentFragment | null): Element | null {
  const [only, other] = root?.children ?? [];
  if (!only || other) return null;
  return only.localName === "svg" ? only : only.localName === "div" ? soleDrawing(only) : null;
}

function drawingSize(drawing: Element): Size | null {
  const box = drawing
    .getAttribute("viewBox")
    ?.trim()
    .split(/[\s,]+/);
  return (
    sizeFrom(box?.[2], box?.[3]) ?? sizeFrom(drawing.getAttribute("width"), drawing.getAttribute("height"))
  );
}

/**
 * If an SVG determines the page's size, it is stretched to fill the page, whatever its width and height attributes say.
 */
export function fillPage(tree: DocumentFragment, doc: Document): void {
  const drawing = viewportOf(doc) ? null : soleDrawing(tree);
  const size = drawing && drawingSize(drawing);
  if (!size) return;
  const whole = `position:absolute;left:0;top:0;width:${size.width}px;height:${size.height}px`;
  drawing.setAttribute("style", `${drawing.getAttribute("style") ?? ""};${whole}`);
}

/** Without a `viewBox`, an SVG is cropped instead of scaled when its frame is smaller. */
export function boxDrawings(tree: DocumentFragment): void {
  for (const drawing of tree.querySelectorAll("svg[width][height]:not([viewBox], svg svg)")) {
    const size = drawingSize(drawing);
    if (size) drawing.setAttribute("viewBox", `0 0 ${size.width} ${size.height}`);
  }
}

/** The size of a page that consists of one picture. */
export function pictureSize(root: DocumentFragment): Size | null {
  const [picture, other] = root.querySelectorAll("img");
  if (!picture || other || root.textContent?.trim()) return null;
  const [width, height] = picture.getAttribute(sizeMark)?.split(" ") ?? [];
  return sizeFrom(picture.getAttribute("width"), picture.getAttribute("height")) ?? sizeFrom(width, height);
}

const pixelsIn: Record<string, number> = {
  "%": 0,
  in: 96,
  cm: 96 / 2.54,
  mm: 96 / 25.4,
  pt: 96 / 72,
  pc: 16,
  em: 0,
  ex: 0,
};

function sizeFrom(width: string | null | undefined, height: string | null | undefined): Size | null {
  const pixels = (length: string) =>
    Number.parseFloat(length) * (pixelsIn[length.trim().match(/(%|[a-z]{2})$/)?.[0] ?? ""] ?? 1);
  const size = { width: pixels(width ?? ""), height: pixels(height ?? "") };
  return size.width > 0 && size.height > 0 && size.width + size.height < 1e6 ? size : null;
}
