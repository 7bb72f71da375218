// A spine item of an EPUB as a document.

import { decodeMarkup } from "../encoding";
import { emptyDocument, htmlDocument, pageWith, parseMarkup } from "../markup";
import type { Archive } from "../zip";
import type { Item } from "./package";

const pictures = /^image\/(png|jpe?g|gif|webp|avif|bmp|svg\+xml)$/;
const pages = /html|dtbook|oeb1-document/;

/** The first file in a fallback chain that can be displayed. */
function firstOf(item: Item, isShown: (candidate: Item) => boolean): Item | undefined {
  const tried = new Set<Item>();
  for (let at: Item | undefined = item; at && !tried.has(at); at = at.fallback) {
    if (isShown(at)) return at;
    tried.add(at);
  }
  return undefined;
}

/** Undefined for data that is not meant to be read and has no fallback. */
export function chapterFor(item: Item): Item | undefined {
  return (
    firstOf(item, ({ type }) => /xhtml|\/html/.test(type) || pictures.test(type)) ??
    // Many books declare a wrong media type.
    firstOf(
      item,
      ({ type, path }) => !type || pages.test(type) || /[/+]xml$/.test(type) || /html?$/i.test(path),
    )
  );
}

export function pictureFor(item: Item): Item {
  return firstOf(item, ({ type }) => pictures.test(type)) ?? item;
}

export async function loadChapter(archive: Archive, { path, type }: Item): Promise<Document> {
  if (type.startsWith("image/") && type !== "image/svg+xml") {
    const picture = document.implementation.createHTMLDocument().createElement("img");
    picture.setAttribute("src", encodeURIComponent(path.slice(path.lastIndexOf("/") + 1)));
    return pageWith(picture);
  }
  const text = await archive.readText(path);
  if (text === null) return emptyDocument();
  const doc = parseMarkup(text, type);
  if (text.includes("required-namespace")) chooseBranches(doc);
  if (/<(object|embed)\b/.test(text)) showEmbedded(doc);
  return doc;
}

/** Embedded objects are not loaded. If one is a picture without a fallback, it is shown as a picture. */
function showEmbedded(doc: Document): void {
  for (const element of doc.querySelectorAll("object[data], embed[src]")) {
    const source = element.getAttribute("data") ?? element.getAttribute("src") ?? "";
    const hasFallback = element.textContent?.trim() || element.querySelector("img, svg");
    if (hasFallback || !/\.(svg|png|jpe?g|gif|webp)$/i.test(source)) continue;
    const picture = doc.createElementNS(element.namespaceURI, "img");
    picture.setAttribute("src", source);
    for (const { name, value } of element.attributes) {
      if (/^(id|class|style|width|height)$/.test(name)) picture.setAttribute(name, value);
    }
    element.replaceWith(picture);
  }
}

/** Enough for the head with its style sheets, and some lines of text. */
const startLength = 4000;

export async function loadStart(archive: Archive, item: Item): Promise<Document> {
  if (item.type.startsWith("image/")) return emptyDocument();
  const bytes = await archive.read(item.path, startLength / 2);
  // Cut after a tag, so that no multi-byte character is split.
  const end = bytes?.subarray(0, startLength).lastIndexOf(0x3e) ?? 0;
  const text = bytes ? decodeMarkup(bytes.subarray(0, end + 1)) : "";
  if (!text.includes("<body")) return loadChapter(archive, item);
  // In HTML, these elements can't close themselves and would swallow everything after them.
  return htmlDocument(text.replace(/<(?:title|script|style)\b[^<>]*\/>/g, ""));
}

/**
 * Of the alternatives in an `epub:switch`, the first supported one is kept. The others stay as empty
 * elements, since positions count them.
 */
function chooseBranches(doc: Document): void {
  const known = ["http://www.w3.org/1999/xhtml", "http://www.w3.org/2000/svg"];
  if ("MathMLElement" in window) known.push("http://www.w3.org/1998/Math/MathML");
  const choices = new Set(
    [...doc.querySelectorAll("[required-namespace]")].map((branch) => branch.parentElement),
  );
  for (const choice of choices) {
    const branches = [...(choice?.children ?? [])];
    const chosen = branches.find((branch) => {
      const needs = branch.getAttribute("required-namespace");
      return needs === null || known.includes(needs.trim());
    });
    for (const branch of branches) if (branch !== chosen) branch.replaceChildren();
  }
}
