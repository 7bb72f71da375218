// FictionBook 2: a single XML file with nested sections, notes in separate bodies, and pictures in Base64.

import { BookError } from "../../host";
import { engineErrorTexts } from "../../protocol";
import {
  type Book,
  type BookFile,
  type BookMetadata,
  type ContentsItem,
  emptyMetadata,
  type Section,
} from "../book";
import { decodeMarkup } from "../encoding";
import { isbnIn } from "../isbn";
import { isSound, parseBrokenXml, parseXml } from "../markup";
import { convertFb2, fb2Sheet, hrefOf, idIn } from "./fb2Markup";

/** Sections with more text are split at their inner sections. */
const longSection = 40_000;

/**
 * Accepts a bare file as well as an archive, from which the first FB2 file is taken.
 */
export async function openFb2(file: BookFile): Promise<Book> {
  const packed = file.archive?.names.find((name) => /\.fb2$/i.test(name));
  const bytes = packed ? await file.archive?.read(packed) : file.bytes;
  const text = decodeMarkup(bytes ?? new Uint8Array());
  const whole = parseXml(text, "application/xml");
  const doc = isSound(whole) ? whole : parseBrokenXml(text);
  // The first body is the text of the book. Each further one becomes a single document, however
  // long it is.
  const [body, ...notes] = childrenOf(doc.documentElement, "body");
  if (!body) throw new BookError(engineErrorTexts.damaged);

  // Must come before the parts and places are made: the contents find a section through its ID, so
  // sections without one need it by then. Existing IDs stay, because links refer to them.
  for (const [i, section] of doc.querySelectorAll("section").entries()) section.id ||= `section-${i}`;
  // The index in this array is the number of the document in places, links and sections alike, so
  // the order must not change afterwards.
  const parts: Part[] = [...cut(body), ...notes.map((note) => ({ elements: [note], isAside: true }))];
  const places = placesOf(parts);
  // Builds a new page on each call and leaves the source tree as it is.
  const load = async ({ elements }: Part) => {
    const page = document.implementation.createHTMLDocument();
    const style = page.createElement("style");
    style.textContent = fb2Sheet;
    page.head.append(style);
    // The element is converted without its ancestors, so its depth has to be taken from the source
    // tree.
    for (const element of elements) page.body.append(convertFb2(page, element, depthOf(element), places));
    return page;
  };
  // If two binaries share an ID, the later one is used.
  const binaries = new Map(childrenOf(doc.documentElement, "binary").map((binary) => [binary.id, binary]));
  const picture = async (id: string) => readBinary(binaries.get(id));
  return {
    metadata: metadataOf(doc),
    sections: parts.map(
      (part, i): Section => ({
        href: String(i),
        size: part.elements.reduce((size, element) => size + (element.textContent?.length ?? 0), 0),
        isAside: part.isAside,
        load: () => load(part),
      }),
    ),
    contents: contentsOf(body, places),
    layout: "reflowable",
    hasCfi: false,
    cover: async () => {
      const cover = doc.querySelector("coverpage image");
      return cover ? picture(idIn(hrefOf(cover))) : null;
    },
    resource: picture,
  };
}

interface Part {
  /** Siblings that follow each other in the document. */
  elements: Element[];
  isAside?: boolean;
}

/** Splits the text into documents: the chapters, and what precedes the first chapter of a part. */
function cut(parent: Element): Part[] {
  const parts: Part[] = [];
  // Elements such as a title or an epigraph wait here until the next section begins or the parent
  // ends.
  let front: Element[] = [];
  for (const element of parent.children) {
    const isChapter = element.localName === "section";
    if (!isChapter) {
      front.push(element);
      continue;
    }
    // What was collected has to go in before the section to keep the order of the text.
    if (front.length) parts.push({ elements: front });
    front = [];
    const isLong = (element.textContent?.length ?? 0) > longSection;
    // A long section dissolves into its own front and its inner sections. One with a title and two
    // inner sections of 25,000 characters gives three parts. A long section without inner sections
    // stays whole.
    if (isLong && childrenOf(element, "section").length) parts.push(...cut(element));
    else parts.push({ elements: [element] });
  }
  if (front.length) parts.push({ elements: front });
  return parts;
}

/** Maps each ID to its document and, usually, an element in it. */
function placesOf(parts: Part[]): Map<string, string> {
  const places = new Map<string, string>();
  for (const [i, { elements }] of parts.entries()) {
    for (const element of elements) {
      // The key is the plain ID, while the fragment in the value is encoded, so look up decoded
      // IDs only.
      for (const { id } of element.querySelectorAll("[id]")) places.set(id, `${i}#${encodeURIComponent(id)}`);
      if (element.id) places.set(element.id, `${i}#${encodeURIComponent(element.id)}`);
    }
    // An ID on an ancestor, such as a section that was split, refers to the beginning of the document.
    for (let at = elements[0]; at?.parentElement; at = at.parentElement) {
      if (at.id) places.set(at.id, String(i));
      // An element with a sibling before it is not at the beginning of its parent, so the parent's
      // ID belongs to an earlier document. For example, the title of a split section passes the
      // section's ID to its document, but the climb stops at that section if another precedes it.
      if (at.previousElementSibling) break;
    }
  }
  return places;
}

/**
 * Counts the enclosing sections, not the element itself. The title of a chapter gets level 2
 * whether the chapter is converted whole, where the conversion adds 1 for the section, or split,
 * where the title starts at depth 2.
 */
function depthOf(element: Element): number {
  let depth = 1;
  for (let at = element.parentElement; at; at = at.parentElement) if (at.localName === "section") depth++;
  return depth;
}

/**
 * A section without a title gets no entry, and the entries of its inner sections move up to its
 * level.
 */
function contentsOf(parent: Element, places: Map<string, string>): ContentsItem[] {
  return childrenOf(parent, "section").flatMap((section) => {
    const title = childrenOf(section, "title")[0];
    const subitems = contentsOf(section, places);
    if (!title) return subitems;
    // The lines of a title are separate elements, often with no space between them, so their texts
    // are joined with one.
    const label = [...title.children].map(textOf).filter(Boolean).join(" ");
    return [{ label, href: places.get(section.id) ?? "", subitems }];
  });
}

function metadataOf(doc: Document): BookMetadata {
  const find = (path: string) => textOf(doc.querySelector(`description > ${path}`));
  const all = (path: string) => [...doc.querySelectorAll(`description > ${path}`)];
  const date = doc.querySelector("description > title-info > date");
  const annotation = doc.querySelector("description > title-info > annotation");
  // The year of the printed edition comes before the date of the work, and keywords come before
  // genre codes. The paragraphs of the annotation stay on separate lines.
  return {
    ...emptyMetadata,
    title: find("title-info > book-title"),
    author: all("title-info > author").map(personName).filter(Boolean).join(", "),
    description: [...(annotation?.children ?? [])].map(textOf).filter(Boolean).join("\n"),
    publisher: find("publish-info > publisher"),
    published: find("publish-info > year") || date?.getAttribute("value") || textOf(date),
    modified:
      doc.querySelector("document-info > date")?.getAttribute("value") ?? find("document-info > date"),
    identifier: find("document-info > id"),
    language: find("title-info > lang"),
    subject: find("title-info > keywords") || all("title-info > genre").map(textOf).join(", "),
    isbn: isbnIn(find("publish-info > isbn")),
  };
}

/**
 * The nickname is used only if all three parts of the name are missing or empty.
 */
function personName(person: Element): string {
  const names = ["first-name", "middle-name", "last-name"].map((name) => textOf(childrenOf(person, name)[0]));
  return names.filter(Boolean).join(" ") || textOf(childrenOf(person, "nickname")[0]);
}

function textOf(node: Element | null | undefined): string {
  return (node?.textContent ?? "").replace(/\s+/g, " ").trim();
}

function childrenOf(parent: Element, name: string): Element[] {
  return [...parent.children].filter((child) => child.localName === name);
}

async function readBinary(binary: Element | undefined): Promise<Blob | null> {
  if (!binary) return null;
  const type = binary.getAttribute("content-type") ?? "image/jpeg";
  // Without this, a single invalid character would make the whole picture unreadable.
  const data = (binary.textContent ?? "").replace(/[^A-Za-z0-9+/]/g, "");
  // Base64 decodes in groups of four characters, and a single one left over cannot make a byte: of
  // 9 characters, 8 are kept. A remainder of 2 or 3 is valid even without the padding, which was
  // removed above.
  const whole = data.length % 4 === 1 ? data.slice(0, -1) : data;
  try {
    // The browser decodes the data and gives the blob its type.
    const response = await fetch(`data:${type};base64,${whole}`);
    return await response.blob();
  } catch {
    // Damaged data gives the same result as a missing picture, so the book still opens.
    return null;
  }
}
