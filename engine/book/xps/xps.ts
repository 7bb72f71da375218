// XPS and OpenXPS: a zip archive with a sequence of documents, each a list of XML pages.

import { BookError } from "../../host";
import { engineErrorTexts } from "../../protocol";
import type { ContentsItem, OpenBook } from "../book";
import { isOutside, resolvePath } from "../links";
import { allocate } from "../memory";
import { packageMetadata } from "../office/properties";
import { drawingPainters, paintedBook, soundSize } from "../paged/pagedBook";
import { attribute, children, descendants, numeric, readXml, relationsOf, targetOf } from "../paged/xml";
import { pageHref } from "../pageList";
import { type Archive, archiveOf } from "../zip";
import { fontsOf } from "./glyphs";
import { paintPage } from "./paintPage";
import { readPage } from "./readPage";
import { Scope } from "./scope";

/**
 * Follows the chain from the package relations to the sequence, its documents and their pages, and
 * collects the link targets on the way. The files of the pages are not read for this; `open` does
 * that for each request.
 */
export const openXps: OpenBook = async (file) => {
  if (!file.archive) throw new BookError(engineErrorTexts.damaged);
  // Must come first, since all later lookups use the names of whole files.
  const archive = withPiecesJoined(file.archive);
  const relations = await relationsOf(archive, "");
  const sequence =
    targetOf(relations, "fixedrepresentation") ?? archive.names.find((name) => /\.fdseq$/i.test(name));
  const documents = (await sourcesIn(archive, sequence ?? "")).map(({ path }) => path);
  const paths: string[] = [];
  /** Page indices by page path, by document path, and by the names of link targets. */
  const targets = new Map<string, number>();
  for (const document of documents) {
    // Set before the document's pages are added, so that a link to a document leads to its first
    // page: after three earlier pages, to index 3.
    targets.set(document, paths.length);
    for (const { path, element } of await sourcesIn(archive, document)) {
      const names = descendants(element, "LinkTarget").map((target) => `#${attribute(target, "Name")}`);
      // The first use of a name wins: a page listed twice stays in `paths` twice, but links lead
      // to its first place. The "#" keeps names apart from paths in the same map.
      for (const name of [path, ...names]) if (!targets.has(name)) targets.set(name, paths.length);
      paths.push(path);
    }
  }
  // The lists are at the end of the file, so a truncated file lacks them.
  if (!paths.length) paths.push(...archive.names.filter((name) => /\.fpage$/i.test(name)).sort(byNumber));

  const hrefOf = (base: string, address: string) => {
    if (isOutside(address)) return address;
    const { path, id } = resolvePath(base, address);
    // A named target wins over a page number, and a number over the path. "#3" leads to index 2
    // unless a target is called "3"; a number beyond the last page falls back to the path.
    const page = targets.get(`#${id}`) ?? (paths[Number(id) - 1] ? Number(id) - 1 : targets.get(path));
    return page === undefined ? undefined : pageHref(page);
  };
  const fonts = fontsOf(archive);
  const open = async (index: number) => {
    const path = paths[index] ?? "";
    const root = await readXml(archive, path);
    const page = root?.localName === "FixedPage" ? root : descendants(root, "FixedPage")[0];
    if (!page) throw new Error(`No page at ${path}`);
    const size = soundSize(numeric(page, "Width"), numeric(page, "Height"));
    return { page, size, scope: new Scope({ archive, fonts }, path) };
  };
  // Needs the finished `targets`, since an outline may point into a later document.
  const outlines = await Promise.all(documents.map((document) => outlineOf(archive, document, hrefOf)));
  return paintedBook({
    metadata: await packageMetadata(archive, targetOf(relations, "core-properties")),
    contents: outlines.flat(),
    count: paths.length,
    text: async (index) => {
      const { page, size, scope } = await open(index);
      return { ...size, ...(await readPage(page, scope, (address) => hrefOf(scope.base, address))) };
    },
    painter: drawingPainters(async (index) => {
      const { page, size, scope } = await open(index);
      return paintPage(page, size, scope);
    }),
  });
};

/**
 * Puts "2.fpage" before "10.fpage", which plain text order would reverse.
 */
const byNumber = new Intl.Collator("en", { numeric: true }).compare;

async function sourcesIn(archive: Archive, list: string): Promise<{ path: string; element: Element }[]> {
  return children(await readXml(archive, list)).flatMap((element) => {
    // The address is relative to the list's own file. Entries without one are dropped.
    const source = attribute(element, "Source");
    return source ? { path: resolvePath(list, source).path, element } : [];
  });
}

async function outlineOf(
  archive: Archive,
  document: string,
  hrefOf: (base: string, address: string) => string | undefined,
): Promise<ContentsItem[]> {
  const path = targetOf(await relationsOf(archive, document), "documentstructure") ?? "";
  const top: ContentsItem[] = [];
  for (const entry of descendants(await readXml(archive, path), "OutlineEntry")) {
    const href = hrefOf(path, attribute(entry, "OutlineTarget") ?? "");
    let list = top;
    // Goes down one list per level, into the subitems of the last item, and stays where a list is
    // still empty. A level 3 entry right after the first level 1 entry thus becomes its direct
    // child. The limit of 20 bounds the loop, whatever level the file claims.
    for (let level = Math.min(20, numeric(entry, "OutlineLevel") ?? 1); level > 1; level--)
      list = list.at(-1)?.subitems ?? list;
    // Without a known target an entry is left out, and deeper ones after it go under an item kept
    // earlier.
    if (href) list.push({ label: attribute(entry, "Description")?.trim() ?? "", href, subitems: [] });
  }
  return top;
}

/** Printer drivers store a file in pieces, from "name/[0].piece" to "name/[7].last.piece". */
function withPiecesJoined(archive: Archive): Archive {
  const pieces = new Map<string, string[]>();
  for (const name of archive.names) {
    // A file that is not in pieces keeps its name and gets a list of one.
    const whole = name.replace(/\/\[\d+\](\.last)?\.piece$/i, "");
    pieces.set(whole, [...(pieces.get(whole) ?? []), name]);
  }
  const sizeOf = (names: string[]) => names.reduce((sum, name) => sum + archive.size(name), 0);
  return archiveOf(new Map([...pieces].map(([whole, names]) => [whole, sizeOf(names)])), async (whole) => {
    // By number, since as text piece [10] would come before [2].
    const names = pieces.get(whole)?.sort(byNumber) ?? [];
    // Read by its stored name, which differs from `whole` even for a single piece.
    if (names.length < 2) return archive.read(names[0] ?? whole);
    const joined = allocate(sizeOf(names));
    let at = 0;
    for (const name of names) {
      const piece = (await archive.read(name)) ?? [];
      joined.set(piece, at);
      at += piece.length;
    }
    return joined;
  });
}
