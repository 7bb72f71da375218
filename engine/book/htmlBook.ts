// Makes a book from a single HTML document. Long ones are split into chapters at their main headings.

import { type Book, type BookMetadata, type ContentsItem, emptyMetadata, type Section } from "./book";
import { decodeAddress } from "./links";

const longDocument = 30_000;
/**
 * Also the order in which the levels are tried for splitting, so the highest must come first.
 */
const headings = "h1,h2,h3,h4,h5,h6";

/**
 * Changes the given tree: headings may get new IDs, and internal links get new addresses. The
 * order matters, since places need the final IDs, and pages are copied from the tree after the
 * links are rewritten.
 */
export function bookOfTree(
  doc: Document,
  {
    metadata = metadataIn(doc),
    resource = async () => null,
    charset,
  }: Partial<Pick<Book, "metadata" | "resource" | "charset">> = {},
): Book {
  const listed = [...doc.body.querySelectorAll(headings)].filter((heading) => labelOf(heading));
  const ids = new Set<string>();
  for (const [i, heading] of listed.entries()) {
    // The first heading with an ID keeps it, so links to it still work. A repeated ID is replaced,
    // or two entries of the contents would lead to the same place.
    if (!heading.id || ids.has(heading.id)) heading.id = `heading-${i}`;
    ids.add(heading.id);
  }
  const cuts = findCuts(doc);
  const places = placesOf(doc, cuts);
  for (const link of doc.body.querySelectorAll("a[href^='#']")) {
    const place = places.get(decodeAddress((link.getAttribute("href") ?? "").slice(1)));
    if (place) link.setAttribute("href", `/${place}`);
  }
  // The cuts lie between chapters, so two cuts A and B give three ranges: beginning to A, A to B,
  // and B to the end. Without cuts, the single range is the whole body.
  const chapters = [null, ...cuts].map((start, i) => rangeOf(doc, start, cuts[i]));
  return {
    metadata,
    sections: chapters.map(
      (range, i): Section => ({
        href: String(i),
        size: range.toString().length,
        // A document that was not split is handed out itself, not as a copy.
        load: async () => (cuts.length ? pageOf(doc, range) : doc),
      }),
    ),
    contents: contentsOf(listed, places),
    layout: "reflowable",
    hasCfi: false,
    charset,
    cover: async () => null,
    resource,
  };
}

/**
 * The elements at which chapters begin: headings of the highest level that occurs more than once, or their containers.
 */
function findCuts(doc: Document): Element[] {
  if ((doc.body.textContent?.length ?? 0) < longDocument) return [];
  for (const level of headings.split(",")) {
    const found = [...doc.body.querySelectorAll(level)];
    const [first, ...others] = found;
    const last = others.at(-1);
    // A level with a single heading is usually the title of the whole document, so the next level
    // is tried.
    if (!first || !last) continue;
    const range = doc.createRange();
    range.setStartBefore(first);
    range.setEndAfter(last);
    // The closest element that contains all headings of this level.
    const parent = range.commonAncestorContainer;
    const starts = new Set<Element>();
    for (const heading of found) {
      let at = heading;
      // Climbs to the child of the common ancestor. If each h2 is in its own section element, the
      // cuts are made at these elements, not inside them. Headings in the same child give one cut.
      while (at.parentElement && at.parentElement !== parent) at = at.parentElement;
      starts.add(at);
    }
    // A title or a row of links before the first heading does not make a chapter.
    const hasFront = rangeOf(doc, null, first).toString().trim().length > 1000;
    // Without a long front, the first chapter begins with the document and needs no cut. Three
    // headings after 200 characters give two cuts and three documents; after 1,500 characters they
    // give three cuts and four documents.
    return [...starts].slice(hasFront ? 0 : 1);
  }
  return [];
}

/**
 * Without a start or end, the range reaches to that edge of the body.
 */
function rangeOf(doc: Document, start: Element | null, end: Element | undefined): Range {
  const range = doc.createRange();
  range.selectNodeContents(doc.body);
  if (start) range.setStartBefore(start);
  if (end) range.setEndBefore(end);
  return range;
}

/** Copies a range of the tree, including its ancestors, into a document of its own. */
function pageOf(doc: Document, range: Range): Document {
  let content: Node = range.cloneContents();
  // The copied contents lack the common ancestor and everything above it. Empty copies of these
  // elements are put around them from the inside out, so that styles depending on containers still
  // apply. The head is added at the root.
  for (let at: Node | null = range.commonAncestorContainer; at && at !== doc; at = at.parentNode) {
    const shell = at.cloneNode(false);
    if (at === doc.documentElement)
      shell.appendChild((doc.querySelector("head") ?? doc.createElement("head")).cloneNode(true));
    shell.appendChild(content);
    content = shell;
  }
  const page = document.implementation.createHTMLDocument();
  page.replaceChild(page.adoptNode(content), page.documentElement);
  return page;
}

/** Maps each ID in the tree to its new document and element. */
function placesOf(doc: Document, cuts: Element[]): Map<string, string> {
  const places = new Map<string, string>();
  let section = 0;
  for (const element of doc.body.querySelectorAll("*")) {
    // Checked before the ID is stored, so the element at a cut belongs to the chapter it begins.
    // This relies on the cuts being in document order.
    if (element === cuts[section]) section++;
    const name = element.id || (element.localName === "a" && element.getAttribute("name"));
    // If a name occurs twice, the first element wins, as in browsers.
    if (name && !places.has(name)) places.set(name, `${section}#${encodeURIComponent(name)}`);
  }
  return places;
}

function contentsOf(listed: Element[], places: Map<string, string>): ContentsItem[] {
  const top: ContentsItem[] = [];
  const open: { level: number; item: ContentsItem }[] = [];
  for (const heading of listed) {
    const level = Number(heading.localName.slice(1));
    // Closes entries of the same or a deeper level. After h1, h3, h2, the h3 is closed and both
    // are entries under the h1; the skipped level leaves no gap. An empty stack counts as level 0,
    // which ends the loop.
    while ((open.at(-1)?.level ?? 0) >= level) open.pop();
    const item = { label: labelOf(heading), href: places.get(heading.id) ?? "", subitems: [] };
    (open.at(-1)?.item.subitems ?? top).push(item);
    open.push({ level, item });
  }
  return top;
}

function labelOf(heading: Element): string {
  return (heading.textContent ?? "").replace(/\s+/g, " ").trim();
}

export function metadataIn(doc: Document): BookMetadata {
  const meta = (...names: string[]) => {
    // The first matching element in the document wins, whatever the order of the given names. The
    // property attribute is considered only if the element has no name attribute.
    const found = [...doc.querySelectorAll("meta[name], meta[property]")].find((element) =>
      names.includes((element.getAttribute("name") ?? element.getAttribute("property") ?? "").toLowerCase()),
    );
    return found?.getAttribute("content")?.trim() ?? "";
  };
  return {
    ...emptyMetadata,
    title: doc.title.trim() || meta("dc.title", "og:title"),
    author: meta("author", "dc.creator", "article:author"),
    description: meta("description", "dc.description", "og:description"),
    publisher: meta("dc.publisher", "publisher"),
    published: meta("dc.date", "date", "article:published_time"),
    language: doc.documentElement.getAttribute("lang") ?? meta("dc.language"),
    subject: meta("keywords", "dc.subject"),
    rights: meta("dc.rights", "copyright"),
  };
}
