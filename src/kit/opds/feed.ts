// A catalogue's page, an Atom feed, as plain values. Names count without their namespace, except Dublin Core's.

import { DOMParser, type Document, type Element, onErrorStopParsing } from "@xmldom/xmldom";
import { trimSpecialCharacters } from "../text/textAnalysis";
import { isAcquisition, OPDS_RELATION, type OPDSLink } from "./downloadLinks";

export type OPDSEntry = ReturnType<typeof entryOf>;

export interface OPDSFeed {
  title: string;
  entries: readonly OPDSEntry[];
  links: readonly OPDSLink[];
  /** The address of a search, or of the document that tells it; empty when there is none. */
  searchTemplate: string;
}

const INVALID = "Invalid XML response";
const dublinCore = ["http://purl.org/dc/elements/1.1/", "http://purl.org/dc/terms/"];

/** `url` is the address that answered. */
export function parseOPDSFeed(text: string, url: string): OPDSFeed {
  const tree = parseXml(text);
  const [feed] = named(tree, "feed");
  const entries = named(tree, "entry").map((entry) => entryOf(entry, url));
  // Such as a server's error page.
  if (!feed && entries.length === 0) throw new Error(INVALID);
  const own = (name: string) => (feed ? named(feed, name).filter((child) => child.parentNode === feed) : []);
  const links = own("link").map((link) => linkOf(link, url));
  const search = links.find(({ rel, type }) => rel === "search" || type.includes("opensearch"));
  return {
    title: own("title")[0]?.textContent || textOf(tree, "title"),
    entries,
    links,
    searchTemplate: search?.href ?? "",
  };
}

/** The template that an OpenSearch description gives for feeds; empty when it gives none. */
export function searchTemplateIn(text: string, url: string): string {
  const found = named(parseXml(text), "Url").find((one) => /atom|opds/.test(one.getAttribute("type") ?? ""));
  return resolveUrl(found?.getAttribute("template") ?? "", url);
}

export const leadsToFeed = ({ type, rel }: OPDSLink): boolean =>
  /application\/atom\+xml|text\/html/.test(type) || rel === "subsection" || rel === "related";

function entryOf(entry: Element, url: string) {
  const links = named(entry, "link").map((link) => linkOf(link, url));
  const picture = (...kinds: string[]) =>
    links.find(({ rel }) => kinds.some((kind) => rel === OPDS_RELATION + kind))?.href ?? "";
  const getDC = (name: string) =>
    dublinCore.map((space) => entry.getElementsByTagNameNS(space, name)[0]?.textContent).find(Boolean) ?? "";
  const [title, coverUrl] = [textOf(entry, "title"), picture("image", "cover")];
  return {
    id: textOf(entry, "id"),
    title: trimSpecialCharacters(title) || title,
    authors: named(entry, "author")
      .map((author) => textOf(author, "name"))
      .filter(Boolean),
    summary: textOf(entry, "summary") || textOf(entry, "content"),
    coverUrl,
    thumbnailUrl: picture("image/thumbnail", "thumbnail") || coverUrl,
    links,
    updated: textOf(entry, "updated"),
    isNavigation: links.some(leadsToFeed) && !links.some(isAcquisition),
    publisher: getDC("publisher"),
    language: getDC("language"),
    pubDate: getDC("date") || getDC("issued"),
    rights: getDC("rights"),
    categories: named(entry, "category")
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

/** The parser expands no entities of a document's own: it refuses them. */
function parseXml(text: string): Document {
  try {
    return new DOMParser({ onError: onErrorStopParsing }).parseFromString(
      text.trimStart(),
      "application/xml",
    );
  } catch {
    throw new Error(INVALID);
  }
}

const named = (parent: Document | Element, name: string): Element[] => [
  ...parent.getElementsByTagNameNS("*", name),
];
const textOf = (parent: Document | Element, name: string): string =>
  named(parent, name)[0]?.textContent ?? "";
