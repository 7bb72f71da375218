// The size that a fixed page is made for.

import type { Size } from "./imageSize";

export function pageSize(doc: Document): Size | null {
  const content = doc.querySelector('meta[name="viewport" i]')?.getAttribute("content") ?? "";
  const told = sizeFrom(
    content.match(/width\s*=\s*([\d.]+)/)?.[1],
    content.match(/height\s*=\s*([\d.]+)/)?.[1],
  );
  if (told) return told;
  const body = doc.querySelector("body");
  const only = body?.children.length === 1 ? body.children[0] : null;
  const drawing = only?.localName === "svg" ? only : body?.querySelector(":scope > div > svg:only-child");
  const box = drawing
    ?.getAttribute("viewBox")
    ?.trim()
    .split(/[\s,]+/);
  return (
    sizeFrom(box?.[2], box?.[3]) ?? sizeFrom(drawing?.getAttribute("width"), drawing?.getAttribute("height"))
  );
}

/** Of a page that is one picture. */
export function pictureSize(root: DocumentFragment): Size | null {
  const pictures = root.querySelectorAll("img");
  if (pictures.length !== 1 || root.textContent?.trim()) return null;
  return sizeFrom(pictures[0]?.getAttribute("width"), pictures[0]?.getAttribute("height"));
}

function sizeFrom(width: string | null | undefined, height: string | null | undefined): Size | null {
  const size = { width: Number.parseFloat(width ?? ""), height: Number.parseFloat(height ?? "") };
  return size.width > 0 && size.height > 0 ? size : null;
}
