// Converts FictionBook elements to HTML. All text is kept in its order, since positions depend on it.

import { decodeAddress } from "../links";

/**
 * The classes are the FictionBook names that the conversion keeps. Pictures directly in a body or
 * section stand alone; those within a paragraph stay in the line.
 */
export const fb2Sheet = `
.title { text-align: center; margin: 1em 0 2em; }
.subtitle { text-align: center; font-weight: bold; }
.epigraph { margin-left: 30%; }
.text-author, .date { text-align: end; font-style: italic; }
.stanza { margin: 1em 0 1em 2em; }
.stanza p { margin: 0; }
.empty-line { height: 1em; }
body > img, section > img { display: block; margin: 1em auto; }
`;

/**
 * An element that is not listed becomes a span with its name as class, except titles and images,
 * which are converted separately.
 */
const names: Record<string, string> = {
  annotation: "div",
  body: "div",
  a: "a",
  cite: "blockquote",
  code: "code",
  date: "p",
  emphasis: "em",
  "empty-line": "div",
  epigraph: "div",
  p: "p",
  poem: "div",
  section: "section",
  stanza: "div",
  strikethrough: "s",
  strong: "strong",
  sub: "sub",
  subtitle: "p",
  sup: "sup",
  table: "table",
  td: "td",
  "text-author": "p",
  th: "th",
  tr: "tr",
  v: "p",
};

/** White space between the children of these elements is only formatting. */
const containers = new Set("body section title epigraph cite poem stanza annotation table tr".split(" "));
const cellAttributes = ["colspan", "rowspan", "align", "valign"];

/**
 * The depth is the heading level for a title directly inside the source element.
 */
export function convertFb2(
  page: Document,
  source: Element,
  depth: number,
  /** The target of each ID. */
  places: Map<string, string>,
): Element {
  const name = source.localName;
  if (name === "image") {
    const picture = page.createElement("img");
    // The slash marks an address within the book, as in the links below.
    picture.setAttribute("src", `/${encodeURIComponent(idIn(hrefOf(source)))}`);
    picture.alt = source.getAttribute("alt") ?? "";
    return picture;
  }
  const isTitle = name === "title";
  const element = page.createElement(isTitle ? "header" : (names[name] ?? "span"));
  if (source.id) element.id = source.id;
  // Where HTML has another name for the element, the class keeps the original one for the style
  // sheet: an epigraph becomes a div with the class "epigraph".
  if (names[name] !== name) element.className = name;
  if (name === "a") {
    const href = hrefOf(source);
    // A link to an unknown ID keeps its address unchanged.
    const place = href.startsWith("#") ? places.get(idIn(href)) : undefined;
    element.setAttribute("href", place === undefined ? href : `/${place}`);
    if (source.getAttribute("type") === "note") element.setAttribute("epub:type", "noteref");
  }
  for (const attribute of cellAttributes) {
    const value = source.getAttribute(attribute);
    if (value) element.setAttribute(attribute, value);
  }
  let into = element;
  if (isTitle) {
    // HTML has no heading below h6, so deeper titles share that level.
    into = page.createElement(`h${Math.min(depth, 6)}`);
    element.append(into);
  }
  for (const child of source.childNodes) {
    if (child instanceof Element) {
      // Each line of a title but the first gets a break before it.
      if (isTitle && into.hasChildNodes()) into.append(page.createElement("br"));
      // Only a section adds a level, so the title of a poem has the same level as the title of its
      // section.
      const inner = convertFb2(page, child, name === "section" ? depth + 1 : depth, places);
      // All lines of a title belong to one heading.
      if (isTitle) into.append(...inner.childNodes);
      else into.append(inner);
    } else if (child.nodeValue && (child.nodeValue.trim() || !containers.has(name)) && child.nodeType !== 8) {
      // Comments (node type 8) are dropped. White space within a paragraph is kept, since it can
      // separate two words in different elements.
      into.append(child.nodeValue);
    }
  }
  return element;
}

/** The prefix of this attribute differs between files and is not always declared. */
export function hrefOf(element: Element): string {
  // Matches "href" with any prefix, such as "l:href" or "xlink:href".
  return [...element.attributes].find(({ name }) => /(^|:)href$/.test(name))?.value ?? "";
}

/**
 * Gives the ID as it stands in the document, which is how places and binaries are keyed.
 */
export function idIn(href: string): string {
  return decodeAddress(href.replace(/^#/, ""));
}
