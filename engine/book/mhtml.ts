// MHTML, saved web pages: a MIME message with the page and its resources as parts.

import { BookError } from "../host";
import { engineErrorTexts } from "../protocol";
import type { Book, BookFile } from "./book";
import { decodeMarkup, decodePlainText } from "./encoding";
import { bookOfTree, metadataIn } from "./htmlBook";
import { htmlDocument, parseMarkup } from "./markup";

/**
 * Turns a saved web page into a book. The message is split into a flat list of parts, whose
 * indices serve as addresses: references in pages and style sheets are rewritten to "/3" for the
 * part with index 3, and the resource callback finds it by that number. The list must therefore
 * keep its order. The first HTML part is the page; if it consists of frames, their contents are
 * joined into one document.
 */
interface Part {
  type: string;
  charset: string;
  /** The URL that the page uses for it. */
  location: string;
  id: string;
  /**
   * Decodes at each call, so parts that are not used cost no decoding.
   */
  bytes: () => Uint8Array<ArrayBuffer>;
}

export function isMhtml(head: string): boolean {
  return /^[\w-]+:\s/.test(head) && /^content-type:\s*multipart\//im.test(head);
}

export async function openMhtml(file: Pick<BookFile, "bytes" | "name" | "charset">): Promise<Book> {
  // Decodes each byte to one character, since the parts may have different encodings.
  const text = new TextDecoder("x-user-defined").decode(file.bytes);
  const parts = readParts(text);
  const page = parts.find(({ type }) => /html/.test(type));
  if (!page) throw new BookError(engineErrorTexts.damaged);
  const addresses = new Map<string, string>();
  for (const [i, { location, id }] of parts.entries()) {
    if (location) addresses.set(location, `/${i}`);
    if (id) addresses.set(`cid:${id}`, `/${i}`);
  }
  // Tries the full URL first, then the address as written, for parts whose location is not a full
  // URL.
  const local = (address: string, base: string) =>
    addresses.get(resolve(address, base)) ?? addresses.get(address);

  const fitSheet = (css: string, base: string) =>
    css.replace(/(url\(\s*["']?|@import\s+["'])([^"')]+)/gi, (whole, start: string, address: string) => {
      const found = local(address, base);
      return found ? start + found : whole;
    });
  const readPage = (part: Part): Document => {
    const doc = parseMarkup(textOf(part), part.type);
    // The page's own address, to recognise links within it.
    const own = resolve("", part.location);
    for (const element of doc.querySelectorAll("[src], [href], [poster]")) {
      for (const name of ["src", "href"]) {
        const value = element.getAttribute(name);
        if (!value) continue;
        const [address = "", fragment] = resolve(value, part.location).split("#");
        // Links to the page itself keep only their fragment, so that they lead to a place in the
        // book. Other links stay as they are.
        if (element.localName === "a")
          element.setAttribute(name, fragment && address === own ? `#${fragment}` : value);
        else element.setAttribute(name, local(value, part.location) ?? value);
      }
    }
    for (const style of doc.querySelectorAll("style"))
      style.textContent = fitSheet(style.textContent ?? "", part.location);
    return doc;
  };

  let doc = readPage(page);
  if (doc.querySelector("frameset")) {
    // A page of frames has no text of its own. Frames can name each other, so each is read once.
    const whole = htmlDocument("", doc.title);
    const read = new Set([page]);
    const addFrames = (outer: Document) => {
      for (const frame of outer.querySelectorAll("frame")) {
        // The source has been rewritten to "/3" by readPage. An empty one must become NaN, since
        // Number("") is 0 and would select the first part.
        const part = parts[Number(frame.getAttribute("src")?.slice(1) || Number.NaN)];
        if (!part || !/html/.test(part.type) || read.has(part)) continue;
        // Marked before its own frames are followed, so that frames which contain each other come
        // to an end.
        read.add(part);
        const inner = readPage(part);
        if (inner.querySelector("frameset")) addFrames(inner);
        else whole.body.append(...inner.body.childNodes);
      }
    };
    addFrames(doc);
    doc = whole;
  }

  const metadata = metadataIn(doc);
  return bookOfTree(doc, {
    metadata: { ...metadata, title: metadata.title || decodeWords(splitHead(text).head("subject")) },
    resource: async (path) => {
      const part = parts[Number(path)];
      if (!part) return null;
      // Style sheets are rewritten only here, against their own location, from which their
      // relative addresses start.
      const isSheet = part.type === "text/css";
      return new Blob([isSheet ? fitSheet(textOf(part), part.location) : part.bytes()], { type: part.type });
    },
  });
}

function splitHead(text: string): { head: (name: string) => string; body: string } {
  // Without an empty line, the whole text counts as head and the body is empty.
  const end = text.match(/\r?\n\r?\n/);
  // Joins folded header lines, since a field is searched for within one line.
  const head = text.slice(0, end?.index).replace(/\r?\n[ \t]+/g, " ");
  return {
    head: (name) => head.match(new RegExp(`^${name}:(.{0,4000})`, "im"))?.[1]?.trim() ?? "",
    body: end ? text.slice((end.index ?? 0) + end[0].length) : "",
  };
}

function readParts(text: string): Part[] {
  const { head, body } = splitHead(text.replace(/^\r?\n/, ""));
  const type = head("content-type");
  const boundary = /^multipart/i.test(type) && parameter(type, "boundary");
  // The first piece precedes the first boundary and the last follows the closing one, so neither
  // is a part. Nested multiparts are flattened into the same list.
  if (boundary) return body.split(`--${boundary}`).slice(1, -1).flatMap(readParts);
  const coding = head("content-transfer-encoding").toLowerCase();
  const part = {
    type: type.split(";")[0]?.trim().toLowerCase() ?? "",
    charset: parameter(type, "charset"),
    location: head("content-location"),
    id: head("content-id").replace(/^<|>$/g, ""),
    bytes: () => {
      if (coding === "base64") return bytesOf(fromBase64(body));
      return bytesOf(coding === "quoted-printable" ? fromQuoted(body) : body);
    },
  };
  return [part];
}

function textOf({ bytes, charset }: Part): string {
  // A charset in the part's header takes precedence over what the markup itself declares.
  return charset ? decodePlainText(bytes(), charset).text : decodeMarkup(bytes());
}

function parameter(header: string, name: string): string {
  const found = header.match(new RegExp(`${name}\\s*=\\s*(?:"([^"]*)"|([^;\\s]+))`, "i"));
  return found?.[1] ?? found?.[2] ?? "";
}

function resolve(address: string, base: string): string {
  try {
    // Throws if the address is relative and the base is no full URL, such as an empty location.
    return new URL(address, base).href;
  } catch {
    return address;
  }
}

function fromBase64(text: string): string {
  try {
    // Line breaks and padding are removed; atob accepts text without padding.
    return atob(text.replace(/[^\w+/]/g, ""));
  } catch {
    return "";
  }
}

function fromQuoted(text: string): string {
  // Soft line breaks have to go first. Otherwise "=3D" at the end of a line would be decoded to
  // "=" and then be removed together with the break.
  return text
    .replace(/=[ \t]*\r?\n/g, "")
    .replace(/=([\da-f]{2})/gi, (_, code: string) => String.fromCharCode(Number.parseInt(code, 16)));
}

function bytesOf(text: string): Uint8Array<ArrayBuffer> {
  const bytes = new Uint8Array(text.length);
  // The array keeps the low eight bits. The decoder turned byte 0x80 into U+F780, which becomes
  // 0x80 again.
  for (let i = 0; i < text.length; i++) bytes[i] = text.charCodeAt(i);
  return bytes;
}

/** Decodes encoded words in headers, such as "=?utf-8?B?...?=". */
function decodeWords(header: string): string {
  // Space between adjacent encoded words is not part of the text.
  return header
    .replace(/\?=\s+=\?/g, "?==?")
    .replace(/=\?([\w-]+)\?([BQ])\?(.*?)\?=/gi, (_, charset: string, kind: string, text: string) => {
      // Underscores stand for spaces here and are replaced before decoding, so that an encoded
      // underscore, "=5F", survives.
      const plain = /b/i.test(kind) ? fromBase64(text) : fromQuoted(text.replace(/_/g, " "));
      return decodePlainText(bytesOf(plain), charset).text;
    });
}
