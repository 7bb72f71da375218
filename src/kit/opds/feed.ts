// Parses OPDS feeds (Atom XML) into plain objects. Namespaces are ignored, except for Dublin Core.

import type { Document, Element } from "@xmldom/xmldom";
import { trimSpecialCharacters } from "../text/textAnalysis";
import { elementsIn, parseXml, textIn } from "../util/xml";
import { isAcquisition, OPDS_RELATION, type OPDSLink } from "./downloadLinks";

export type OPDSEntry = ReturnType<typeof entryOf>;

export interface OPDSFeed {
  title: string;
  entries: readonly OPDSEntry[];
  links: readonly OPDSLink[];
  /**
   * The search URL template, or the URL of the OpenSearch description that contains it; empty if the catalogue has no
   * search.
   */
  searchTemplate: string;
}

const INVALID = "Invalid XML response";
const dublinCore = ["http://purl.org/dc/elements/1.1/", "http://purl.org/dc/terms/"];

/** `url` is the feed's final URL, against which relative links are resolved. */
export async function parseOPDSFeed(text: string, url: string): Promise<OPDSFeed> {
  const tree = await treeOf(text);
  const [feed] = elementsIn(tree, "feed");
  const entries = elementsIn(tree, "entry")
    .filter((entry) => !isInEntry(entry))
    .map((entry) => entryOf(entry, url));
  // For example a server's HTML error page.
  if (!feed && entries.length === 0) throw new Error(INVALID);
  const own = (name: string) =>
    feed ? elementsIn(feed, name).filter((child) => child.parentNode === feed) : [];
  const links = own("link").map((link) => linkOf(link, url));
  const searches = own("link").filter(
    (link) => link.getAttribute("rel") === "search" || typeOf(link).includes("opensearch"),
  );
  const search = searches.find((link) => !/html|json/.test(typeOf(link))) ?? searches[0];
  return {
    title: own("title")[0]?.textContent || textIn(tree, "title"),
    entries,
    links,
    searchTemplate: templateIn(search?.getAttribute("href"), url),
  };
}

/** Returns the URL template for feeds from an OpenSearch description; empty if it has none. */
export async function searchTemplateIn(text: string, url: string): Promise<string> {
  const feeds = elementsIn(await treeOf(text), "Url").filter((one) => /xml/.test(typeOf(one)));
  // A plain feed, for news readers, has the books without their files.
  const found = [/opds.*acquisition/, /opds/, /atom/].map((kind) =>
    feeds.find((one) => kind.test(typeOf(one))),
  );
  return templateIn(found.find(Boolean)?.getAttribute("template"), url);
}

/** All that an entry holds is read for it. With hundreds of entries within each other that would take minutes. */
function isInEntry({ parentNode }: Element): boolean {
  for (let node = parentNode; node; node = node.parentNode) if (node.localName === "entry") return true;
  return false;
}

const typeOf = (element: Element): string => element.getAttribute("type") ?? "";

/** What stands for OpenSearch's other placeholders. Those that may be left out, and are not here, are emptied. */
const searchValues = new Map([
  ["startPage", "1"],
  ["startIndex", "1"],
  ["language", "*"],
  ["inputEncoding", "UTF-8"],
  ["outputEncoding", "UTF-8"],
]);

/** Leaves only `{searchTerms}` open. Before the URL is resolved, which would take a placeholder's "?" for a query. */
function templateIn(template: string | null | undefined, url: string): string {
  const filled = (template ?? "").replace(/\{([\w:.-]+)\??\}/g, (_, name: string) =>
    name === "searchTerms" ? "{searchTerms}" : (searchValues.get(name) ?? ""),
  );
  return resolveUrl(filled, url);
}

export const leadsToFeed = ({ type, rel }: OPDSLink): boolean =>
  /application\/atom\+xml|text\/html/.test(type) || rel === "subsection" || rel === "related";

function entryOf(entry: Element, url: string) {
  const links = elementsIn(entry, "link").map((link) => linkOf(link, url));
  const picture = (...kinds: string[]) =>
    links.find(({ rel }) => kinds.some((kind) => rel === OPDS_RELATION + kind))?.href ?? "";
  const getDC = (name: string) =>
    dublinCore.map((space) => entry.getElementsByTagNameNS(space, name)[0]?.textContent).find(Boolean) ?? "";
  const [title, coverUrl] = [textIn(entry, "title"), picture("image", "cover")];
  return {
    id: textIn(entry, "id"),
    title: trimSpecialCharacters(title) || title,
    authors: elementsIn(entry, "author")
      .map((author) => textIn(author, "name"))
      .filter(Boolean),
    summary: textIn(entry, "summary") || textIn(entry, "content"),
    coverUrl,
    thumbnailUrl: picture("image/thumbnail", "thumbnail") || coverUrl,
    links,
    updated: textIn(entry, "updated"),
    isNavigation: links.some(leadsToFeed) && !links.some(isAcquisition),
    publisher: getDC("publisher"),
    language: getDC("language"),
    pubDate: getDC("date") || getDC("issued"),
    rights: getDC("rights"),
    categories: elementsIn(entry, "category")
      .map((one) => one.getAttribute("label") || one.getAttribute("term") || "")
      .filter(Boolean),
  };
}

function linkOf(link: Element, url: string): OPDSLink {
  const attribute = (name: string) => link.getAttribute(name) ?? "";
  const [type, rel, title] = [attribute("type"), attribute("rel"), attribute("title")];
  return { href: resolveUrl(attribute("href"), url), type, rel, title };
}

function resolveUrl(href: string, base: string): string {
  try {
    return href && new URL(href, base).href;
  } catch {
    return href;
  }
}

async function treeOf(text: string): Promise<Document> {
  try {
    return await parseXml(text);
  } catch (error) {
    throw error instanceof Error && error.name === "ParseError" ? new Error(INVALID) : error;
  }
}
