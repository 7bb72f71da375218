// Single HTML, XHTML or other XML files.

import { BookError } from "../host";
import { engineErrorTexts } from "../protocol";
import type { Book, BookFile } from "./book";
import { decodeMarkup } from "./encoding";
import { bookOfTree } from "./htmlBook";
import { isWellFormed, parseBrokenXml, parseMarkup, parseXml } from "./markup";

/**
 * Opens a single markup file by one of two routes, chosen by its format and its first 4096
 * characters. HTML and XHTML go to the markup parser directly. Other XML is parsed strictly, then
 * leniently if it is malformed, and treeOfXml translates its elements to HTML. Both routes end in
 * a book made from the resulting tree.
 */
export async function openMarkup(file: BookFile): Promise<Book> {
  const text = decodeMarkup(file.bytes);
  const head = text.slice(0, 4096);
  const isXml = file.format === "XML" || /^\s*<\?xml|<html[^>]*\sxmlns=/i.test(head);
  if (!isXml || /<html[\s>]/i.test(head)) {
    return bookOfTree(parseMarkup(text, isXml ? "application/xhtml+xml" : "text/html"));
  }
  const whole = parseXml(text, "application/xml");
  const doc = isWellFormed(whole) ? whole : parseBrokenXml(text);
  // The same document means that the XML was well-formed and merely has no text; otherwise even
  // the lenient parser found none.
  if (!doc.documentElement.textContent?.trim())
    throw new BookError(doc === whole ? engineErrorTexts.empty : engineErrorTexts.damaged);
  return bookOfTree(treeOfXml(doc));
}

/** Turns the elements of an unknown XML vocabulary into blocks or inline elements, depending on their content. */
function treeOfXml(doc: Document): Document {
  const page = document.implementation.createHTMLDocument();
  // The root has depth 0, so a title directly in it becomes h1 and one in a chapter below it h2,
  // down to h6.
  const copy = (from: Element, depth: number, isInline: boolean): Element => {
    const holdsText = [...from.childNodes].some((child) => child.nodeType === 3 && child.nodeValue?.trim());
    const isHeading = !isInline && /^(title|head|heading)$/i.test(from.localName);
    const block = isHeading ? `h${Math.min(depth, 6)}` : holdsText ? "p" : "div";
    const into = page.createElement(isInline ? "span" : block);
    const id = from.getAttribute("id") ?? from.getAttribute("xml:id");
    if (id) into.id = id;
    for (const child of from.childNodes) {
      // Everything within a paragraph or heading becomes a span, since these cannot contain
      // blocks: "<p>One <b>word</b></p>" gives a p with a span.
      if (child instanceof Element) into.append(copy(child, depth + 1, isInline || holdsText || isHeading));
      else if ((child.nodeType === 3 || child.nodeType === 4) && holdsText)
        into.append(child.nodeValue ?? "");
    }
    return into;
  };
  page.body.append(copy(doc.documentElement, 0, false));
  // Without a title directly below the root there is usually no h1, and the title stays empty.
  page.title = page.querySelector("h1")?.textContent?.trim() ?? "";
  return page;
}
