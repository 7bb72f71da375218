// The table of contents of an EPUB: a list of links in the navigation document or, in older books, an NCX file.

import type { ContentsItem } from "../book";
import { isOutside, resolvePath } from "../links";
import type { Archive } from "../zip";
import { childrenOf, type Package, readXml, wordsIn } from "./package";

/**
 * Makes one entry, returned as an array so that `flatMap` drops it when the array is empty.
 */
type ItemOf = (label: string, href: string | null | undefined, subitems: ContentsItem[]) => ContentsItem[];

export async function readContents(archive: Archive, { nav, ncx }: Package): Promise<ContentsItem[]> {
  const forms = [
    [nav, fromNav],
    [ncx, fromNcx],
  ] as const;
  // The navigation document comes first. The NCX file is read only if the former is missing or
  // yields no entries.
  for (const [file, read] of forms) {
    const root = file && (await readXml(archive, file.path));
    const items = root ? read(root, itemsIn(archive, file.path)) : [];
    if (items.length) return items;
  }
  return [];
}

/** Entries for missing chapters are left out. */
function itemsIn(archive: Archive, base: string): ItemOf {
  return (label, href, subitems) => {
    // An entry without a link into the book is useful only as a heading, so it stays only if it
    // has subitems.
    if (!href || isOutside(href)) return subitems.length ? [{ label, href: "", subitems }] : [];
    const { path, id } = resolvePath(base, href);
    if (!subitems.length && !archive.size(path)) return [];
    // These signs have a meaning in an address, so they are escaped in the path: "a#b.xhtml"
    // becomes "a%23b.xhtml". Only the "#" added here then starts the id.
    return [{ label, href: path.replace(/[%#?]/g, encodeURIComponent) + (id && `#${id}`), subitems }];
  };
}

function fromNav(root: Element, itemOf: ItemOf): ContentsItem[] {
  const navs = [...root.getElementsByTagNameNS("*", "nav")];
  // Matches the end of the attribute name, so the prefix of `epub:type` doesn't matter.
  // `role="doc-toc"` matches too, since the hyphen is a word boundary.
  const isContents = (nav: Element) =>
    [...nav.attributes].some(({ name, value }) => /(type|role)$/.test(name) && /\btoc\b/.test(value));
  // Calls itself with each entry to read the list nested in it, until an entry has none.
  const listIn = (parent: Element | undefined): ContentsItem[] =>
    childrenOf(parent?.querySelector("ol, ul"), "li").flatMap((entry) => {
      const heading = entry.firstElementChild;
      // An entry that begins with a nested list has no label of its own. Otherwise the link is
      // inside the first element or is that element; a plain `span` gives a label without an
      // address.
      const link = heading?.matches("ol, ul") ? null : (heading?.querySelector("a") ?? heading);
      return itemOf(link ? labelOf(link) : "", link?.getAttribute("href"), listIn(entry));
    });
  return listIn(navs.find(isContents));
}

/** Pictures in a label are replaced by their alternative text. */
function labelOf(link: Element): string {
  // Changes the parsed document in place. Ruby readings are removed first, or they would appear in
  // the label next to the characters they explain.
  if (link.firstElementChild) {
    for (const reading of link.querySelectorAll("rt, rp")) reading.remove();
    for (const picture of link.querySelectorAll("img")) {
      picture.replaceWith(picture.getAttribute("alt") || picture.getAttribute("title") || "");
    }
  }
  return wordsIn(link) || link.getAttribute("title") || link.getAttribute("aria-label") || "";
}

function fromNcx(root: Element, itemOf: ItemOf): ContentsItem[] {
  // The parser for broken files returns all names in lower case.
  const named = (parent: Element | undefined, name: string) => [
    ...childrenOf(parent, name),
    ...childrenOf(parent, name.toLowerCase()),
  ];
  // `content` is fetched without `named`, which would list it twice, as the name is already in
  // lower case.
  const pointsIn = (parent: Element | undefined): ContentsItem[] =>
    named(parent, "navPoint").flatMap((point) =>
      itemOf(
        wordsIn(named(point, "navLabel")[0]),
        childrenOf(point, "content")[0]?.getAttribute("src"),
        pointsIn(point),
      ),
    );
  return pointsIn(named(root, "navMap")[0]);
}
