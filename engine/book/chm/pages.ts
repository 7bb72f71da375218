// The pages of a CHM are made for an old browser with scripts and a wide window. This
// makes them readable as flowing text.

import { decodeMarkup } from "../encoding";
import { htmlDocument } from "../markup";
import { decodeCodePage, looksWestern } from "../office/codePages";

const sheet = `
html body{background:none !important;line-height:1.45}
body *{position:static !important}
body :is(div,p,table,td){height:auto !important}`;

/**
 * A page without a declared encoding has that of the book's language or, if that is impossible, of the maker's system.
 */
export function decodePage(bytes: Uint8Array, ofBook: number, ofMaker: number): string {
  const head = new TextDecoder("latin1").decode(bytes.subarray(0, 4096));
  if (/^(\xef\xbb\xbf|\xff\xfe|\xfe\xff)/.test(head)) return decodeMarkup(bytes);
  const named = head.match(/<meta[^>]*charset\s*=\s*["']?([\w-]+)/i)?.[1];
  try {
    return new TextDecoder(named?.replace(/^(utf-?16.*|unicode)$/i, "utf-8") ?? "utf-8", {
      fatal: !named,
    }).decode(bytes);
  } catch {
    // Unknown to browsers, or no encoding at all.
  }
  if (ofBook !== 1252 || looksWestern(bytes)) return decodeCodePage(bytes, ofBook);
  return ofMaker === 1252 ? decodeMarkup(bytes) : decodeCodePage(bytes, ofMaker);
}

/** `locate` returns the file that a link refers to, or "". */
export function webPage(markup: string, locate: (address: string) => string): Document {
  const doc = htmlDocument(markup);
  // The pages in a frameset are sections of their own.
  if (doc.body.localName === "frameset") doc.body = doc.createElement("body");
  for (const element of doc.querySelectorAll("a[href], area[href], link[href], img[src]")) {
    const name = element.localName === "img" ? "src" : "href";
    const address = element.getAttribute(name) ?? "";
    if (/^\s*(#|https?:|ftp:|mailto:|data:)/i.test(address)) continue;
    const target = locate(address);
    // Other links lead to another help file or to a function of the help viewer.
    if (target) element.setAttribute(name, `/${target}`);
    else element.removeAttribute(name);
  }
  for (const style of doc.querySelectorAll("style"))
    style.textContent = withoutOverlaps(style.textContent ?? "");
  for (const block of doc.querySelectorAll(":is(div, p, ul, ol, dl, table)[style]")) {
    // Content that a script would expand is shown expanded.
    block.setAttribute(
      "style",
      withoutOverlaps(block.getAttribute("style") ?? "").replace(/display\s*:\s*none/i, ""),
    );
  }
  doc.head.appendChild(doc.createElement("style")).append(sheet);
  return doc;
}

export function textPage(text: string): Document {
  const doc = htmlDocument("<pre></pre>");
  doc.querySelector("pre")?.append(text);
  return doc;
}

/** Removes negative margins that pull text up beside a picture, since on a narrow page it would overlap other text. */
export function withoutOverlaps(css: string): string {
  return css.replace(/(margin(?:-top|-bottom)?\s*:\s*)-[\d.]+[a-z%]*/gi, (_, property) => `${property}0`);
}
