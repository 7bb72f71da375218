// OFD, the Chinese standard for fixed-layout documents: a zip with one or more documents, whose pages
// are XML with lengths in millimetres.

import { BookError } from "../../host";
import { engineErrorTexts } from "../../protocol";
import { type ContentsItem, emptyMetadata, type OpenBook } from "../book";
import { Drawing } from "../paged/drawing";
import { svg } from "../paged/elements";
import { drawingPainters, paintedBook, soundSize } from "../paged/pagedBook";
import { attribute, child, children, descendants, textOf } from "../paged/xml";
import { pageHref } from "../pageList";
import { documentsIn, type OfdDocument, type Page } from "./document";
import { paintPage } from "./paintPage";
import { readPage } from "./readPage";

/**
 * An inch has 96 CSS pixels and 25.4 millimetres, so a page 210 mm wide becomes about 794 pixels
 * wide.
 */
const pixelsPerMillimetre = 96 / 25.4;

/**
 * Joins the pages of all documents in the archive into one list. The index in that list is what
 * text, painter, links and outline share. Metadata come from the first document alone, but the
 * outlines of all are joined.
 */
export const openOfd: OpenBook = async ({ archive }) => {
  if (!archive) throw new BookError(engineErrorTexts.damaged);
  // The pattern covers the whole name, so only an entry at the top level of the archive counts.
  // This comes before any document is read.
  if (archive.names.some((name) => /^Encryptions?\.xml$/i.test(name)))
    throw new BookError(engineErrorTexts.protected);
  const documents = await documentsIn(archive);
  // Each page stays paired with its document, because a page ID is only looked up within one
  // document.
  const pages = documents.flatMap((document) => document.pages.map((entry) => ({ document, entry })));

  /** The target of the first action of an outline entry or object. */
  const hrefOf = (document: OfdDocument, owner: Element) => {
    const actions = child(owner, "Actions");
    const name = attribute(descendants(actions, "Bookmark")[0], "Name");
    // An action names either a bookmark, which holds the destination, or the destination itself.
    const bookmark = children(child(document.root, "Bookmarks")).find(
      (each) => attribute(each, "Name") === name,
    );
    const id = attribute(descendants(bookmark ?? actions, "Dest")[0], "PageID");
    const index = id
      ? pages.findIndex((page) => page.document === document && attribute(page.entry, "ID") === id)
      : -1;
    // Without a matching page, the web address of the action is used; the result is undefined if
    // there is none either.
    return index < 0 ? attribute(descendants(actions, "URI")[0], "URI") : pageHref(index);
  };
  const outlineOf = (document: OfdDocument, parent?: Element): ContentsItem[] =>
    children(parent, "OutlineElem").flatMap((entry) => {
      const subitems = outlineOf(document, entry);
      // A heading without a target borrows that of its first remaining subitem, so it still leads
      // somewhere. An entry with neither is dropped.
      const href = hrefOf(document, entry) ?? subitems[0]?.href;
      return href ? { label: attribute(entry, "Title")?.trim() ?? "", href, subitems } : [];
    });
  const open = async (index: number) => {
    const found = pages[index];
    if (!found) throw new Error(`No page ${index}`);
    const page = await found.document.page(found.entry);
    // Text and painter both get size and matrix from here, which keeps the text aligned with the
    // drawing.
    return { page, ...placeOf(page) };
  };
  const field = (name: string) => textOf(child(documents[0]?.body, "DocInfo", name));

  return paintedBook({
    metadata: {
      ...emptyMetadata,
      title: field("Title"),
      author: field("Author"),
      subject: field("Subject"),
      description: field("Abstract"),
      published: field("CreationDate"),
      modified: field("ModDate"),
      identifier: field("DocID"),
    },
    contents: documents.flatMap((document) => outlineOf(document, child(document.root, "Outlines"))),
    count: pages.length,
    text: async (index) => {
      const { page, size, matrix } = await open(index);
      return { ...size, ...(await readPage(page, matrix, (owner) => hrefOf(page.document, owner))) };
    },
    painter: drawingPainters(async (index) => {
      const { page, size, matrix } = await open(index);
      const drawing = new Drawing();
      return drawing.finish(size, [svg("g", { transform: String(matrix) }, await paintPage(page, drawing))]);
    }),
  });
};

function placeOf({ box }: Page) {
  const size = soundSize(box.width * pixelsPerMillimetre, box.height * pixelsPerMillimetre);
  // The translation applies to a point first, then the scale. With a box that starts at x = 10, a
  // point at 20 mm lands at about 37.8 pixels.
  return { size, matrix: new DOMMatrix().scale(pixelsPerMillimetre).translate(-box.x, -box.y) };
}
