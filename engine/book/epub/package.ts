// The package document of an EPUB: its files, their reading order, and the metadata.

import { type BookMetadata, emptyMetadata, type Layout, type Section } from "../book";
import { isbnIn } from "../isbn";
import { isOutside, resolvePath } from "../links";
import { isWellFormed, parseBrokenXml, parseXml } from "../markup";
import type { Archive } from "../zip";

/**
 * The path is resolved against the package document, but an address outside the archive stays as
 * the manifest has it. The type is in lower case, or empty if the manifest gives none.
 */
export interface Item {
  path: string;
  type: string;
  properties: string[];
  /** The replacement for a file whose type is not supported. */
  fallback?: Item;
}

/**
 * The layout is set only where it differs from that of the package, so undefined means the usual
 * layout.
 */
export interface SpineEntry extends Pick<Section, "cfi" | "isAside" | "layout" | "spread"> {
  item: Item;
}

export interface Package {
  /** By path in the archive. */
  items: Map<string, Item>;
  /**
   * References to IDs that the manifest does not define are left out, so positions here can differ
   * from positions in the spine element.
   */
  spine: SpineEntry[];
  layout: Layout;
  direction?: "ltr" | "rtl";
  /** The book asks for scrolling instead of pages. */
  isScrolled: boolean;
  metadata: BookMetadata;
  identifiers: string[];
  cover?: Item;
  /** The navigation document of EPUB 3, and the NCX file of EPUB 2. */
  nav?: Item;
  ncx?: Item;
}

/**
 * A missing file and an empty one both give null. The strict parser goes first, and the tolerant
 * one gets the same text only if the result is not well-formed.
 */
export async function readXml(archive: Archive, path: string): Promise<Element | null> {
  const text = await archive.readText(path);
  if (!text) return null;
  const doc = parseXml(text, "application/xml");
  return (isWellFormed(doc) ? doc : parseBrokenXml(text)).documentElement;
}

/** Books often use wrong namespaces, so only local names are compared. */
export function childrenOf(parent: Element | null | undefined, name: string): Element[] {
  const found: Element[] = [];
  for (let child = parent?.firstElementChild; child; child = child.nextElementSibling) {
    if (child.localName === name) found.push(child);
  }
  return found;
}

/**
 * Only the white space of XML is collapsed, so a no-break space inside a title survives.
 */
export function wordsIn(element: Element | null | undefined): string {
  return (element?.textContent ?? "").replace(/[\t\n\f\r ]+/g, " ").trim();
}

/**
 * Hebrew, Arabic and neighbouring scripts, then the presentation forms of Hebrew and Arabic.
 */
const fromRight = /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc]/;

/**
 * The text of a title or name. The app displays it in the direction of its first letter, so if the book specifies the
 * other direction, an invisible directional mark is put before it.
 */
function directed(element: Element | undefined): string {
  const text = wordsIn(element);
  // The search starts at the element itself and goes up, so a direction on the metadata or package
  // element applies to its entries too.
  const wanted = element?.closest("[dir]")?.getAttribute("dir");
  // A title without letters, such as "1984", has no direction of its own. It gets a mark if the
  // book specifies "rtl" or "ltr", and stays as it is otherwise.
  const first = text.match(/\p{L}/u)?.[0];
  const own = first && (fromRight.test(first) ? "rtl" : "ltr");
  if (!text || own === wanted) return text;
  return (wanted === "rtl" ? "\u200f" : wanted === "ltr" ? "\u200e" : "") + text;
}

/**
 * Gives null if the container names no package document, or if that document is unreadable or has
 * no spine. An empty spine still gives a package, with no entries.
 */
export async function readPackage(archive: Archive): Promise<Package | null> {
  const container = (await archive.readText("META-INF/container.xml")) ?? "";
  const path = packagePath(container);
  const root = path ? await readXml(archive, path) : null;
  const [order] = childrenOf(root, "spine");
  if (!root || !order) return null;
  const byId = itemsOf(childrenOf(root, "manifest")[0], path);
  const items = [...byId.values()];
  const facts = factsOf(childrenOf(root, "metadata")[0]);
  // The separate file for devices is read only if the package itself says nothing about the
  // layout.
  const told = facts.meta("rendition:layout") || (await layoutForDevices(archive));
  const layout = told === "pre-paginated" ? told : "reflowable";
  const direction = order.getAttribute("page-progression-direction");
  // The cover is the first candidate that is an image: the item marked as cover, then the item
  // whose ID the metadata names, then items with "cover" in their path. A cover page in XHTML is
  // therefore passed over in favour of a picture further down the list.
  return {
    items: new Map(items.map((item) => [item.path, item])),
    spine: spineOf(order, byId, layout, facts.meta("rendition:spread")),
    layout,
    direction: direction === "rtl" || direction === "ltr" ? direction : undefined,
    isScrolled: /^scrolled/.test(facts.meta("rendition:flow")),
    metadata: metadataOf(facts, root.getAttribute("unique-identifier")),
    identifiers: facts.all("identifier").map(wordsIn),
    cover: [
      items.find(({ properties }) => properties.includes("cover-image")),
      byId.get(facts.meta("cover")),
      ...items.filter((item) => item.path.includes("cover")),
    ].find((item) => item?.type.startsWith("image/")),
    nav: items.find(({ properties }) => properties.includes("nav")),
    ncx: byId.get(order.getAttribute("toc") ?? "") ?? items.find(({ type }) => type.includes("dtbncx")),
  };
}

/** The first package document that the container lists. */
function packagePath(container: string): string {
  // Any namespace is accepted, since a container with a wrong or missing one would otherwise seem
  // to list nothing.
  const roots = [...parseXml(container, "application/xml").getElementsByTagNameNS("*", "rootfile")];
  const root = roots.find((each) => each.getAttribute("media-type")?.includes("oebps-package"));
  return root?.getAttribute("full-path") ?? "";
}

function propertiesOf(element: Element): string[] {
  return element.getAttribute("properties")?.split(/\s+/) ?? [];
}

function itemsOf(manifest: Element | undefined, base: string): Map<string, Item> {
  const items = new Map<string, Item>();
  // A fallback can refer to an item further down, so the IDs are collected first and linked once
  // all items exist.
  const fallbacks = new Map<Item, string>();
  for (const element of childrenOf(manifest, "item")) {
    const href = element.getAttribute("href");
    const id = element.getAttribute("id") ?? "";
    // If an ID occurs twice, the first item keeps it.
    if (!href || items.has(id)) continue;
    const item = {
      path: isOutside(href) ? href : resolvePath(base, href).path,
      type: element.getAttribute("media-type")?.toLowerCase() ?? "",
      properties: propertiesOf(element),
    };
    items.set(id, item);
    fallbacks.set(item, element.getAttribute("fallback") ?? "");
  }
  // An unknown ID leaves the fallback undefined. The links are taken as the manifest gives them,
  // so a chain may lead back to its start.
  for (const [item, id] of fallbacks) if (id) item.fallback = items.get(id);
  return items;
}

/** The layout and spread position of each document: from its own entry or else from the package. */
function spineOf(order: Element, items: Map<string, Item>, usual: Layout, spreads: string): SpineEntry[] {
  const step = stepOf(order, [...(order.parentElement?.children ?? [])].indexOf(order));
  // The index counts all children of the spine, including those dropped below, because the steps
  // of a CFI refer to the document as written. If the spine is the third child of the package, its
  // second entry gets "epubcfi(/6/4)", whether or not the first entry is valid.
  return [...order.children].flatMap((element, index) => {
    const item = items.get(element.getAttribute("idref") ?? "");
    if (!item) return [];
    // Without the prefix, "rendition:page-spread-left" and "page-spread-left" are the same.
    const properties = propertiesOf(element).map((property) => property.replace("rendition:", ""));
    // Finds the value that an entry specifies for a name: "layout-pre-paginated" gives
    // "pre-paginated" for "layout". The first matching property wins, and no match gives
    // undefined.
    const told = <Value extends string>(name: string, ...values: Value[]) =>
      properties.flatMap((property) => values.filter((value) => property === `${name}-${value}`))[0];
    const layout = told("layout", "reflowable", "pre-paginated");
    // The entry's own spread setting overrides that of the package. If the result is "none", the
    // document is centred even if it also asks for the left or right side.
    const isAlone = (told("spread", "none", "auto", "both", "landscape", "portrait") ?? spreads) === "none";
    return {
      item,
      cfi: `epubcfi(${step}${stepOf(element, index)})`,
      isAside: element.getAttribute("linear") === "no",
      layout: layout === usual ? undefined : layout,
      spread: isAlone ? "center" : told("page-spread", "left", "right", "center"),
    };
  });
}

/**
 * A CFI gives elements even numbers from 2, so index 0 becomes "/2" and index 2 becomes "/6". An
 * ID follows in brackets, with "^" before characters that have a meaning in a CFI: "a,b" becomes
 * "[a^,b]".
 */
function stepOf({ id }: Element, index: number): string {
  return `/${2 * index + 2}${id && `[${id.replace(/[\^[\](),;=]/g, "^$&")}]`}`;
}

/** Before the package document could specify the layout, some manufacturers used a separate file for their devices. */
async function layoutForDevices(archive: Archive): Promise<string> {
  const name = archive.names.find((each) => /^META-INF\/.*display-options\.xml$/.test(each));
  const options = name ? await readXml(archive, name) : null;
  return wordsIn(options?.querySelector('option[name="fixed-layout"]')) === "true" ? "pre-paginated" : "";
}

/**
 * Looks at all descendants, not just children, so entries inside a wrapper element are found too.
 */
function factsOf(metadata: Element | undefined) {
  // `push` returns the new length, which is never 0, so the condition in the last branch is true
  // only if the name has no list yet.
  const byName = new Map<string, Element[]>();
  const metas = new Map<string, string>();
  for (const element of metadata?.querySelectorAll("*") ?? []) {
    const name = element.localName.toLowerCase();
    if (name === "meta") {
      // The key starts with what the entry refines. A statement about the book has a key such as "
      // dcterms:modified", with nothing before the space, while a refinement has "#t1 title-type",
      // so the two are never confused.
      const key = `${element.getAttribute("refines") ?? ""} ${element.getAttribute("property") ?? element.getAttribute("name")}`;
      // The first statement wins. The value is in an attribute in EPUB 2 and in the text in EPUB
      // 3.
      if (!metas.has(key)) metas.set(key, element.getAttribute("content") ?? wordsIn(element));
    } else if (!byName.get(name)?.push(element)) byName.set(name, [element]);
  }
  return {
    all: (name: string) => byName.get(name) ?? [],
    meta: (name: string) => metas.get(` ${name}`) ?? "",
    /** A refinement of a metadata entry: a separate element in EPUB 3, an attribute in EPUB 2. */
    detail: (fact: Element, name: string) =>
      metas.get(`#${fact.id} ${name}`) ?? fact.getAttribute(`opf:${name}`) ?? fact.getAttribute(name) ?? "",
  };
}

/** Contributors who are not authors, such as artists, editors and translators. */
const otherRoles = /^(art|clr|edt|ill|nrt|trl|pbl)$/;

function metadataOf(
  { all, meta, detail }: ReturnType<typeof factsOf>,
  uniqueId: string | null,
): BookMetadata {
  // If no entry meets the condition, the first one of that name is used.
  const best = (name: string, isBest = (_: Element) => false) => all(name).find(isBest) ?? all(name)[0];
  const first = (...wanted: Parameters<typeof best>) => wordsIn(best(...wanted));
  // Names are directed one by one before they are joined, since a list can mix scripts.
  const list = (facts: Element[]) => facts.map(directed).filter(Boolean).join(", ");
  const isEvent = (event: string) => (date: Element) => detail(date, "event") === event;
  // A creator without a role counts as an author, but a contributor needs the role "aut". The
  // publication date may fall back to any first date; the modification date may not, or a
  // publication date would be shown as a modification.
  return {
    ...emptyMetadata,
    title: directed(best("title", (title) => detail(title, "title-type") === "main")),
    author: list([
      ...all("creator").filter((creator) => !otherRoles.test(detail(creator, "role"))),
      ...all("contributor").filter((contributor) => detail(contributor, "role") === "aut"),
    ]),
    description: first("description"),
    publisher: first("publisher"),
    published: first("date", isEvent("publication")),
    modified: meta("dcterms:modified") || wordsIn(all("date").find(isEvent("modification"))),
    identifier: first("identifier", ({ id }) => id === uniqueId),
    language: first("language"),
    subject: list(all("subject")),
    rights: first("rights"),
    isbn: all("identifier").map(wordsIn).map(isbnIn).find(Boolean) ?? "",
  };
}
