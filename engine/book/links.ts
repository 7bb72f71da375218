// Resolves links inside a book.

import type { Book } from "./book";

/**
 * Sorts the links of a book into addresses outside it and places in one of its sections. A link
 * without an outside scheme is resolved to a path against the file that contains it, and the path
 * is then looked up among the sections. The lookup table is built from the sections at the first
 * lookup and kept for each book object, so sections that change afterwards are not noticed.
 */
export type Target = { kind: "inside"; section: number; id: string } | { kind: "outside"; href: string };

export function isOutside(href: string): boolean {
  return /^(?!blob:)[a-z][\w+.-]*:/i.test(href.trim());
}

/** The path and fragment that `href` refers to in the file `base`. */
export function resolvePath(base: string, href: string): { path: string; id: string } {
  const [address = "", ...fragment] = href.trim().split("#");
  // Only the first "#" separates, so "a#b#c" gives the fragment "b#c".
  const id = fragment.join("#");
  if (!address) return { path: base, id };
  const steps = address.startsWith("/") ? [] : base.split("/").slice(0, -1);
  // Steps are decoded after splitting, so an encoded slash in a name does not separate folders. In
  // "text/ch1.html", "../img/a%20b.png" becomes "img/a b.png".
  for (const step of address.split("?")[0]?.split("/") ?? []) {
    // At the root, this has no effect, so surplus ".." steps are ignored.
    if (step === "..") steps.pop();
    else if (step && step !== ".") steps.push(decodeAddress(step));
  }
  return { path: steps.join("/"), id };
}

export function resolveLink(book: Book, base: string, href: string): Target | null {
  if (isOutside(href)) return { kind: "outside", href: href.trim() };
  const { path, id } = resolvePath(base, href);
  const section = sectionByPath(book, path);
  return section < 0 ? null : { kind: "inside", section, id };
}

const indices = new WeakMap<Book, Map<string, number>>();

function sectionByPath(book: Book, path: string): number {
  let known = indices.get(book);
  if (!known) {
    known = new Map();
    for (const [index, section] of book.sections.entries()) {
      // The first section with an address wins, so repeated addresses lead to the earliest one.
      if (!known.has(section.href)) known.set(section.href, index);
      if (section.alias && !known.has(section.alias)) known.set(section.alias, index);
    }
    indices.set(book, known);
  }
  // A link with only a fragment returns its base undecoded, which the second lookup covers.
  return known.get(path) ?? known.get(decodeAddress(path)) ?? -1;
}

export function decodeAddress(text: string): string {
  try {
    // Throws on malformed escapes, as in "100%", which are then kept as they are.
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}
