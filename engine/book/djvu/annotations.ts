// A page's annotations, stored as S-expressions: its links, and the book's metadata.

import { type BookMetadata, emptyMetadata } from "../book";
import type { PageLink } from "../paged/textLayer";

type Item = string | Item[];

const utf8 = new TextDecoder();
/**
 * One character per byte, so that `unquoted` can turn the characters back into the same bytes.
 */
const latin = (bytes: Uint8Array) => Array.from(bytes, (byte) => String.fromCharCode(byte)).join("");

/**
 * Keeps the lists that are still open on a stack, the last of which receives the next token.
 * Chunks are joined with a space, so bare words at their edges don't merge, but a list left open
 * continues into the next chunk.
 */
export function listsIn(chunks: Uint8Array[]): Item[][] {
  const top: Item[] = [];
  const open = [top];
  for (const [token] of chunks
    .map(latin)
    .join(" ")
    .matchAll(/"(?:[^"\\]|\\.)*"?|[()]|[^\s()"]+/gs)) {
    // The fallback is needed after a surplus closing bracket, which pops even `top`.
    const list = open[open.length - 1] ?? top;
    if (token === ")") open.pop();
    else if (token !== "(") list.push(unquoted(token));
    else {
      const inner: Item[] = [];
      list.push(inner);
      open.push(inner);
    }
  }
  return top.filter((item) => typeof item !== "string");
}

/** UTF-8 bytes may be written as octal escapes. */
function unquoted(token: string): string {
  // `\303\251` becomes two characters with the codes 195 and 169, which are then decoded together
  // as é.
  const plain = token
    .replace(/^"|"$/g, "")
    .replace(/\\(?:([0-7]{1,3})|(.))/gs, (_, octal?: string, sign = "") =>
      octal ? String.fromCharCode(Number.parseInt(octal, 8)) : sign.replace(/[nrt]/, " "),
    );
  return utf8.decode(Uint8Array.from(plain, (letter) => letter.charCodeAt(0)));
}

/** Positions are in pixels from the lower left corner of the displayed page. */
export function linksIn(lists: Item[][]): PageLink[] {
  return lists.flatMap(([name, address, , area]) => {
    // The address is either a plain string or a list with the string in second place.
    const href = Array.isArray(address) ? address[1] : address;
    if (name !== "maparea" || !href || typeof href !== "string" || !Array.isArray(area)) return [];
    const numbers = area.slice(1).map(Number);
    const [x = 0, y = 0, width = 0, height = 0] = area[0] === "poly" ? around(numbers) : numbers;
    return area[0] === "line" ? [] : [{ href, x, y, width, height }];
  });
}

/**
 * The box around a polygon whose corners alternate x and y: 10 20 50 20 30 60 gives x 10, y 20,
 * width 40, height 40.
 */
function around(corners: number[]): number[] {
  const [xs = [], ys = []] = [0, 1].map((axis) => corners.filter((_, i) => i % 2 === axis));
  const [x, y] = [Math.min(...xs), Math.min(...ys)];
  return [x, y, Math.max(...xs) - x, Math.max(...ys) - y];
}

export function metadataIn(lists: Item[][]): BookMetadata {
  const pairs = lists.filter(([name]) => name === "metadata").flat();
  // The first pair with this key wins. A missing value or a list counts as empty, so that the
  // second key can be tried.
  const field = (key: string) => {
    const value = pairs.find((pair) => String(pair[0]).toLowerCase() === key)?.[1];
    return typeof value === "string" ? value.trim() : "";
  };
  return {
    ...emptyMetadata,
    title: field("title") || field("booktitle"),
    author: field("author"),
    publisher: field("publisher"),
    published: field("year"),
    subject: field("subject") || field("keywords"),
    description: field("note"),
    isbn: field("isbn"),
  };
}
