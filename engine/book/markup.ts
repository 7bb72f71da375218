// Parses markup. Positions depend on the resulting tree, so XHTML is parsed as XML. If that fails, its errors are
// corrected in the text before the HTML parser gets it.

import { limitNesting } from "./nesting";
import { unshadow } from "./unshadow";

const XHTML = "http://www.w3.org/1999/xhtml";

export function parseMarkup(text: string, mediaType: string): Document {
  if (mediaType !== "text/html") {
    const doc = parseXml(text, mediaType === "image/svg+xml" ? mediaType : "application/xhtml+xml");
    if (isSound(doc)) return mediaType === "image/svg+xml" ? pageOfDrawing(doc) : doc;
  }
  return parse(text, "text/html");
}

function parse(text: string, type: DOMParserSupportedType): Document {
  const doc = new DOMParser().parseFromString(type === "text/html" ? limitNesting(text) : text, type);
  unshadow(doc);
  return doc;
}

/** Parses XML, after an error once more with the common mistakes corrected. */
export function parseXml(text: string, type: DOMParserSupportedType): Document {
  const doc = parse(text, type);
  return isSound(doc) ? doc : parse(mendXml(text), type);
}

/**
 * Parses XML that no XML parser accepts, with missing or overlapping tags, by the HTML parser. The elements are renamed
 * so that none has a meaning in HTML.
 */
export function parseBrokenXml(text: string): Document {
  const source = mendXml(text)
    .replace(/<[?!][^>]*(?:>|$)/g, "")
    .replace(/<([\w:.-]+)(\s[^<>]*)?\/>/g, "<$1$2></$1>")
    .replace(/<(\/?)([\w:.-]+)/g, "<$1x-$2");
  const root = new DOMParser().parseFromString(limitNesting(source), "text/html").body.firstElementChild;
  const doc = document.implementation.createDocument(null, root ? plainName(root) : "empty");
  if (root) copyPlain(root, doc.documentElement);
  return doc;
}

function plainName(element: Element): string {
  return element.localName.replace(/^x-(?:.*:)?/, "");
}

function copyPlain(from: Element, to: Element): void {
  for (const { name, value } of from.attributes) {
    if (/^[a-z][\w-]*$/i.test(name.replace(/.*:/, ""))) to.setAttribute(name.replace(/.*:/, ""), value);
  }
  for (const child of from.childNodes) {
    if (child instanceof Element)
      copyPlain(child, to.appendChild(to.ownerDocument.createElement(plainName(child))));
    else if (child.nodeType === 3) to.append(child.nodeValue ?? "");
  }
}

export function isSound(doc: Document): boolean {
  return Boolean(doc.documentElement?.namespaceURI) && isWellFormed(doc);
}

export function isWellFormed(doc: Document): boolean {
  return !doc.getElementsByTagName("parsererror").length;
}

/** Corrects common mistakes: unknown entities, unescaped ampersands, missing namespaces, forbidden characters. */
function mendXml(text: string): string {
  return (
    text
      .replace(/^[^<]+/, "")
      // biome-ignore lint/suspicious/noControlCharactersInRegex: XML forbids them, books have them
      .replace(/[\u0000-\u0008\u000b\u000c\u000e-\u001f\ufffe\uffff]/g, "")
      .replace(
        /&(?!#\d+;|#x[\da-f]+;|(?:amp|lt|gt|quot|apos);)([a-z][\da-z]*;)?/gi,
        (whole, name?: string) => (name ? entity(whole) : "&amp;"),
      )
      .replace(/<html(?![^<>]*\sxmlns\s*=)/i, `<html xmlns="${XHTML}"`)
      .replace(/<html(?![^<>]*xmlns:epub)(?=[^<>]*>)/i, '<html xmlns:epub="http://www.idpf.org/2007/ops"')
  );
}

const decoder = { current: undefined as HTMLTextAreaElement | undefined };

function entity(source: string): string {
  decoder.current ??= new DOMParser()
    .parseFromString("<textarea></textarea>", "text/html")
    .querySelector("textarea") as HTMLTextAreaElement;
  decoder.current.innerHTML = source;
  const text = decoder.current.value;
  return text === source ? `&amp;${source.slice(1)}` : text.replace(/&/g, "&amp;").replace(/</g, "&lt;");
}

/** An empty document, in place of a missing one. */
export function emptyDocument(): Document {
  return new DOMParser().parseFromString(
    `<html xmlns="${XHTML}"><head><title></title></head><body></body></html>`,
    "application/xhtml+xml",
  );
}

/** A document around a single element, for pictures that are chapters of their own. */
export function pageWith(element: Element): Document {
  const doc = emptyDocument();
  doc.querySelector("body")?.append(doc.adoptNode(element));
  return doc;
}

/** An SVG refers to its style sheets by processing instructions before its root element. */
function pageOfDrawing(drawing: Document): Document {
  const sheets = [...drawing.childNodes].filter(({ nodeName }) => nodeName === "xml-stylesheet");
  const doc = pageWith(drawing.documentElement);
  for (const { nodeValue } of sheets) {
    const link = doc.createElementNS(XHTML, "link");
    link.setAttribute("rel", "stylesheet");
    link.setAttribute("href", nodeValue?.match(/href=["']([^"']*)/)?.[1] ?? "");
    doc.querySelector("head")?.append(link);
  }
  return doc;
}

/** The plain text of a short piece of markup. */
export function textOfMarkup(markup: string): string {
  return htmlDocument(markup).body.textContent?.trim() ?? "";
}

export function htmlDocument(body: string, title = ""): Document {
  const doc = parse(body, "text/html");
  if (title) doc.title = title;
  return doc;
}
