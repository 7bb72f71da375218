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
  const entries = elementsIn(tree, "entry").map((entry) => entryOf(entry, url));
  // For example a server's HTML error page.
  if (!feed && entries.length === 0) throw new Error(INVALID);
  const own = (name: string) =>
    feed ? elementsIn(feed, name).filter((child) => child.parentNode === feed) : [];
  const links = own("link").map((link) => linkOf(link, url));
  const search = links.find(({ rel, type }) => rel === "search" || type.includes("opensearch"));
  return {
    title: own("title")[0]?.textContent || textIn(tree, "title"),
    entries,
    links,
    searchTemplate: search?.href ?? "",
  };
}

/** Returns the URL template for feeds from an OpenSearch description; empty if it has none. */
export async function searchTemplateIn(text: string, url: string): Promise<string> {
  const found = elementsIn(await treeOf(text), "Url").find((one) =>
    /atom|opds/.test(one.getAttribute("type") ?? ""),
  );
  return resolveUrl(found?.getAttribute("template") ?? "", url);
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
  return { href: resolveUrl(attribute("href"), url), type: attribute("type"), rel: attribute("rel") };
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
