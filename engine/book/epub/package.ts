// The package document of an EPUB: its files, their reading order, and what the book says of itself.

import { type BookMetadata, emptyMetadata, type Layout, type Section } from "../book";
import { isOutside, resolvePath } from "../links";
import { isWellFormed, parseBrokenXml, parseXml } from "../markup";
import { isbnIn } from "../metadata";
import type { Archive } from "../zip";

export interface Item {
  path: string;
  type: string;
  properties: string[];
  /** What stands in for it where its kind can't be shown. */
  fallback?: Item;
}

export interface SpineEntry extends Pick<Section, "cfi" | "isAside" | "layout" | "spread"> {
  item: Item;
}

export interface Package {
  /** By their paths in the archive. */
  items: Map<string, Item>;
  spine: SpineEntry[];
  layout: Layout;
  direction?: "ltr" | "rtl";
  /** The book wants its text below each other, not in pages. */
  isScrolled: boolean;
  metadata: BookMetadata;
  identifiers: string[];
  cover?: Item;
  /** The documents with the table of contents, in the newer and in the older form. */
  nav?: Item;
  ncx?: Item;
}

export async function readXml(archive: Archive, path: string): Promise<Element | null> {
  const text = await archive.readText(path);
  if (!text) return null;
  const doc = parseXml(text, "application/xml");
  return (isWellFormed(doc) ? doc : parseBrokenXml(text)).documentElement;
}

/** Books are careless with namespaces: names alone count. */
export function childrenOf(parent: Element | null | undefined, name: string): Element[] {
  const found: Element[] = [];
  for (let child = parent?.firstElementChild; child; child = child.nextElementSibling) {
    if (child.localName === name) found.push(child);
  }
  return found;
}

export function wordsIn(element: Element | null | undefined): string {
  return (element?.textContent ?? "").replace(/[\t\n\f\r ]+/g, " ").trim();
}

const fromRight = /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc]/;

/**
 * A title or a name, which the app shows in the direction of its first letter. Where the book says otherwise, a mark that
 * nobody sees comes before it.
 */
function directed(element: Element | undefined): string {
  const text = wordsIn(element);
  const wanted = element?.closest("[dir]")?.getAttribute("dir");
  const first = text.match(/\p{L}/u)?.[0];
  const own = first && (fromRight.test(first) ? "rtl" : "ltr");
  if (!text || own === wanted) return text;
  return (wanted === "rtl" ? "\u200f" : wanted === "ltr" ? "\u200e" : "") + text;
}

export async function readPackage(archive: Archive): Promise<Package | null> {
  const container = (await archive.readText("META-INF/container.xml")) ?? "";
  const path = packagePath(container);
  const root = path ? await readXml(archive, path) : null;
  const [order] = childrenOf(root, "spine");
  if (!root || !order) return null;
  const byId = itemsOf(childrenOf(root, "manifest")[0], path);
  const items = [...byId.values()];
  const facts = factsOf(childrenOf(root, "metadata")[0]);
  const told = facts.meta("rendition:layout") || (await layoutForDevices(archive));
  const layout = told === "pre-paginated" ? told : "reflowable";
  const direction = order.getAttribute("page-progression-direction");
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

/** The first package that the container names. */
function packagePath(container: string): string {
  const roots = [...parseXml(container, "application/xml").getElementsByTagNameNS("*", "rootfile")];
  const root = roots.find((each) => each.getAttribute("media-type")?.includes("oebps-package"));
  return root?.getAttribute("full-path") ?? "";
}

function propertiesOf(element: Element): string[] {
  return element.getAttribute("properties")?.split(/\s+/) ?? [];
}

function itemsOf(manifest: Element | undefined, base: string): Map<string, Item> {
  const items = new Map<string, Item>();
  const fallbacks = new Map<Item, string>();
  for (const element of childrenOf(manifest, "item")) {
    const href = element.getAttribute("href");
    const id = element.getAttribute("id") ?? "";
    if (!href || items.has(id)) continue;
    const item = {
      path: isOutside(href) ? href : resolvePath(base, href).path,
      type: element.getAttribute("media-type")?.toLowerCase() ?? "",
      properties: propertiesOf(element),
    };
    items.set(id, item);
    fallbacks.set(item, element.getAttribute("fallback") ?? "");
  }
  for (const [item, id] of fallbacks) if (id) item.fallback = items.get(id);
  return items;
}

/** How each document is to be shown: as its own entry says, or else as the package does. */
function spineOf(order: Element, items: Map<string, Item>, usual: Layout, spreads: string): SpineEntry[] {
  const step = stepOf(order, [...(order.parentElement?.children ?? [])].indexOf(order));
  return [...order.children].flatMap((element, index) => {
    const item = items.get(element.getAttribute("idref") ?? "");
    if (!item) return [];
    const properties = propertiesOf(element).map((property) => property.replace("rendition:", ""));
    const told = <Value extends string>(name: string, ...values: Value[]) =>
      properties.flatMap((property) => values.filter((value) => property === `${name}-${value}`))[0];
    const layout = told("layout", "reflowable", "pre-paginated");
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

function stepOf({ id }: Element, index: number): string {
  return `/${2 * index + 2}${id && `[${id.replace(/[\^[\](),;=]/g, "^$&")}]`}`;
}

/** Before the package could say so, some makers of devices had a file for it. */
async function layoutForDevices(archive: Archive): Promise<string> {
  const name = archive.names.find((each) => /^META-INF\/.*display-options\.xml$/.test(each));
  const options = name ? await readXml(archive, name) : null;
  return wordsIn(options?.querySelector('option[name="fixed-layout"]')) === "true" ? "pre-paginated" : "";
}

function factsOf(metadata: Element | undefined) {
  const byName = new Map<string, Element[]>();
  const metas = new Map<string, string>();
  for (const element of metadata?.querySelectorAll("*") ?? []) {
    const name = element.localName.toLowerCase();
    if (name === "meta") {
      const key = `${element.getAttribute("refines") ?? ""} ${element.getAttribute("property") ?? element.getAttribute("name")}`;
      if (!metas.has(key)) metas.set(key, element.getAttribute("content") ?? wordsIn(element));
    } else if (!byName.get(name)?.push(element)) byName.set(name, [element]);
  }
  return {
    all: (name: string) => byName.get(name) ?? [],
    meta: (name: string) => metas.get(` ${name}`) ?? "",
    /** What more is said of a fact: in an element of its own, or in older books in an attribute. */
    detail: (fact: Element, name: string) =>
      metas.get(`#${fact.id} ${name}`) ?? fact.getAttribute(`opf:${name}`) ?? fact.getAttribute(name) ?? "",
  };
}

/** Artists, editors, translators and the like. */
const otherRoles = /^(art|clr|edt|ill|nrt|trl|pbl)$/;

function metadataOf(
  { all, meta, detail }: ReturnType<typeof factsOf>,
  uniqueId: string | null,
): BookMetadata {
  const best = (name: string, isBest = (_: Element) => false) => all(name).find(isBest) ?? all(name)[0];
  const first = (...wanted: Parameters<typeof best>) => wordsIn(best(...wanted));
  const list = (facts: Element[]) => facts.map(directed).filter(Boolean).join(", ");
  const isEvent = (event: string) => (date: Element) => detail(date, "event") === event;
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
