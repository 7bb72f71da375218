// Creates small EPUB files from a few texts.

import { strToU8, zipSync } from "fflate";

export interface MadeChapter {
  name: string;
  title?: string;
  /** Markup of the body. */
  body: string;
  /**
   * Goes into the page's head, after the fixed title.
   */
  head?: string;
  isAside?: boolean;
  /** Properties of the spine item. */
  properties?: string;
}

export interface MadeBook {
  title?: string;
  language?: string;
  direction?: "rtl" | "ltr";
  isFixed?: boolean;
  chapters: MadeChapter[];
  /** Contents entries by `href`, instead of one for each chapter with a title. */
  contents?: Record<string, string>;
  /**
   * Names are relative to the `OPS` folder. Text is stored as UTF-8 and bytes as they are. A file
   * with a chapter's name replaces that chapter's page, as files are added last.
   */
  files?: Record<string, string | Uint8Array>;
  /** The fallback of each file. */
  fallbacks?: Record<string, string>;
}

const types: Record<string, string> = {
  css: "text/css",
  gif: "image/gif",
  json: "application/json",
  png: "image/png",
  svg: "image/svg+xml",
  xhtml: "application/xhtml+xml",
};

export function makeEpub(book: MadeBook): Uint8Array {
  const { chapters, files = {}, fallbacks = {} } = book;
  // The extension is matched as written, so `a.PNG` is not found among the types and becomes a
  // plain octet stream.
  const type = (name: string) => types[name.slice(name.lastIndexOf(".") + 1)] ?? "application/octet-stream";
  // Chapters come first because the spine refers to the chapter at position i by the id `i` plus
  // that number. This holds while chapter names are distinct: the set drops a repeated name, which
  // would shift the ids after it.
  const items = [...new Set([...chapters.map((chapter) => chapter.name), ...Object.keys(files)])];
  // The fallback must itself be a chapter or a file. For another name `indexOf` gives -1, and no
  // item has the id `i-1`.
  const fallback = (name: string) =>
    fallbacks[name] ? ` fallback="i${items.indexOf(fallbacks[name])}"` : "";
  // Titles and names go into the markup unescaped, so a caller writes `&amp;` for an ampersand.
  const opf = `<?xml version="1.0" encoding="utf-8"?>
<package xmlns="http://www.idpf.org/2007/opf" version="3.0" unique-identifier="id">
<metadata xmlns:dc="http://purl.org/dc/elements/1.1/"><dc:identifier id="id">urn:uuid:test</dc:identifier>
<dc:title>${book.title ?? "A test"}</dc:title><dc:creator>Some One</dc:creator><dc:language>${book.language ?? "en"}</dc:language>
${book.isFixed ? '<meta property="rendition:layout">pre-paginated</meta>' : ""}</metadata>
<manifest><item id="nav" href="nav.xhtml" media-type="application/xhtml+xml" properties="nav"/>
${items.map((name, i) => `<item id="i${i}" href="${name}" media-type="${type(name)}"${fallback(name)}/>`).join("\n")}</manifest>
<spine${book.direction ? ` page-progression-direction="${book.direction}"` : ""}>
${chapters.map(({ isAside, properties = "" }, i) => `<itemref idref="i${i}" properties="${properties}"${isAside ? ' linear="no"' : ""}/>`).join("\n")}</spine></package>`;
  // The empty list makes `flatMap` drop a chapter without a title, so it is in the spine but not
  // in the contents.
  const titled = chapters.flatMap(({ name, title }) => (title ? [[name, title]] : []));
  const contents = (book.contents ? Object.entries(book.contents) : titled).map(
    ([href, title]) => `<li><a href="${href}">${title}</a></li>`,
  );
  const nav = page(`<nav epub:type="toc"><ol>${contents.join("")}</ol></nav>`);
  // These keys keep their insertion order, which puts `mimetype` first in the archive, where the
  // format wants it.
  const entries: Record<string, Uint8Array> = {
    mimetype: strToU8("application/epub+zip"),
    "META-INF/container.xml": strToU8(
      `<container xmlns="urn:oasis:names:tc:opendocument:xmlns:container" version="1.0"><rootfiles><rootfile full-path="OPS/book.opf" media-type="application/oebps-package+xml"/></rootfiles></container>`,
    ),
    "OPS/book.opf": strToU8(opf),
    "OPS/nav.xhtml": strToU8(nav),
  };
  for (const chapter of chapters) entries[`OPS/${chapter.name}`] = strToU8(page(chapter.body, chapter.head));
  for (const [name, content] of Object.entries(files)) {
    entries[`OPS/${name}`] = typeof content === "string" ? strToU8(content) : content;
  }
  return zipSync(entries);
}

function page(body: string, head = ""): string {
  return `<?xml version="1.0" encoding="utf-8"?>
<html xmlns="http://www.w3.org/1999/xhtml" xmlns:epub="http://www.idpf.org/2007/ops"><head><title>t</title>${head}</head><body>${body}</body></html>`;
}

/** Paragraphs of numbered words, so that every place in them can be identified. */
export function numberedText(paragraphs: number, prefix = "w", words = 60): string {
  // The count runs on across paragraphs, so no word occurs twice. With 60 words each, the second
  // paragraph starts at `w60`.
  let count = 0;
  return Array.from({ length: paragraphs }, () => {
    const line = Array.from({ length: words }, () => `${prefix}${count++}`);
    return `<p>${line.join(" ")}</p>`;
  }).join("\n");
}
