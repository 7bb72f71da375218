// EPUB: an archive with a package document that lists its chapters in order.

import { EPUB, type ManifestItem, type ParsedSection, type TocItem } from "foliate-js/epub.js";
import { BookError } from "../../host";
import { engineErrorTexts } from "../../protocol";
import type { Book, BookFile, ContentsItem, Layout, Section } from "../book";
import { resolvePath } from "../links";
import { emptyDocument, pageWith, parseMarkup, parseXml } from "../markup";
import { metadataOf } from "../metadata";
import type { Archive } from "../zip";
import { readings } from "./mendEpub";

export async function openEpub(file: BookFile): Promise<Book> {
  const archive = file.archive;
  if (!archive) throw new BookError(engineErrorTexts.damaged);
  const parsed = await parsePackage(archive);
  const fonts = await readEncryption(archive);
  const items = new Map(parsed.resources.manifest.map((item) => [item.href, item]));
  // Shops often leave the cover page plain.
  if (parsed.sections.some((section) => fonts.get(section.id) === "locked")) {
    throw new BookError(engineErrorTexts.protected);
  }
  const isThere = (href: string) => archive.size(href) > 0;
  const present = parsed.sections.map((section) => isThere(section.id));
  const decode = fontDecoder(fonts, parsed.resources.opf);

  const layout = parsed.rendition?.layout === "pre-paginated" ? "pre-paginated" : "reflowable";
  const renditions = renditionsIn(parsed, layout);

  const resource = async (path: string): Promise<Blob | null> => {
    const bytes = await archive.read(path);
    if (!bytes) return null;
    return new Blob([await decode(path, bytes)], { type: items.get(path)?.mediaType ?? typeByName(path) });
  };

  return {
    metadata: metadataOf(parsed.metadata),
    sections: parsed.sections.slice(present.indexOf(true), present.lastIndexOf(true) + 1).map((section) => ({
      href: section.id,
      size: section.size,
      cfi: section.cfi,
      // A chapter that the file lacks is passed over; its place in the order stays.
      isAside: section.linear === "no" || !isThere(section.id),
      ...renditions(section),
      load: () => loadDocument(archive, section.id, items.get(section.id)),
    })),
    contents: contentsOf(parsed.toc, isThere),
    layout,
    direction: parsed.dir === "rtl" || parsed.dir === "ltr" ? parsed.dir : undefined,
    hasCfi: true,
    cover: async () => {
      const cover = parsed.resources.cover;
      return cover?.mediaType.startsWith("image/") ? resource(cover.href) : null;
    },
    resource,
  };
}

/** How each document is to be shown: as its entry in the reading order says, or else as the package does. */
function renditionsIn({ resources, rendition }: EPUB, usual: Layout) {
  const entries = new Map(resources.cfis.map((cfi, i) => [cfi, resources.spine[i]?.properties ?? []]));
  return ({ cfi, pageSpread }: ParsedSection): Pick<Section, "layout" | "spread"> => {
    const told = (name: string) =>
      entries
        .get(cfi)
        ?.find((property) => property.startsWith(name))
        ?.slice(name.length);
    const layout = told("rendition:layout-");
    const isAlone = (told("rendition:spread-") ?? rendition?.spread) === "none";
    return {
      layout:
        layout !== usual && (layout === "reflowable" || layout === "pre-paginated") ? layout : undefined,
      spread: isAlone || told("page-spread-") === "center" ? "center" : pageSpread,
    };
  };
}

async function parsePackage(original: Archive): Promise<EPUB> {
  for (const archive of readings(original)) {
    const parsed = new EPUB({
      loadText: (name) => archive.readText(name),
      loadBlob: (name) => bytesOf(archive, name).then((bytes) => new Blob([bytes])),
      getSize: (name) => archive.size(name),
    });
    // The package and the contents are often a little broken.
    parsed.parser = { parseFromString: parseXml };
    try {
      await parsed.init();
      if (parsed.sections.some(({ id }) => archive.size(id))) return parsed;
    } catch (error) {
      console.warn("Unreadable package", error);
    }
  }
  throw new BookError(engineErrorTexts.damaged);
}

async function bytesOf(archive: Archive, name: string): Promise<Uint8Array<ArrayBuffer>> {
  return new Uint8Array((await archive.read(name)) ?? []);
}

async function loadDocument(
  archive: Archive,
  href: string,
  item: ManifestItem | undefined,
): Promise<Document> {
  const type = item?.mediaType ?? "application/xhtml+xml";
  if (type.startsWith("image/") && type !== "image/svg+xml") {
    const picture = document.implementation.createHTMLDocument().createElement("img");
    picture.setAttribute("src", encodeURIComponent(href.slice(href.lastIndexOf("/") + 1)));
    return pageWith(picture);
  }
  const text = await archive.readText(href);
  return text === null ? emptyDocument() : parseMarkup(text, type);
}

function contentsOf(items: TocItem[] | null | undefined, isThere: (href: string) => boolean): ContentsItem[] {
  return (items ?? []).flatMap(({ label, href, subitems }) => {
    const item = { label: label ?? "", href: href ?? "", subitems: contentsOf(subitems, isThere) };
    return item.subitems.length || isThere(resolvePath("", item.href).path) ? [item] : [];
  });
}

const types: Record<string, string> = {
  css: "text/css",
  gif: "image/gif",
  jpeg: "image/jpeg",
  jpg: "image/jpeg",
  otf: "font/otf",
  png: "image/png",
  svg: "image/svg+xml",
  ttf: "font/ttf",
  webp: "image/webp",
  woff: "font/woff",
  woff2: "font/woff2",
};

export function typeByName(path: string): string {
  return types[path.slice(path.lastIndexOf(".") + 1).toLowerCase()] ?? "";
}

type Lock = "idpf" | "adobe" | "locked";

const locks: Record<string, Lock> = {
  "http://www.idpf.org/2008/embedding": "idpf",
  "http://ns.adobe.com/pdf/enc#RC": "adobe",
};

/** Fonts are often scrambled with a key that the book holds; anything else is a copy protection. */
async function readEncryption(archive: Archive): Promise<Map<string, Lock>> {
  const found = new Map<string, Lock>();
  const text = await archive.readText("META-INF/encryption.xml");
  if (!text) return found;
  const doc = new DOMParser().parseFromString(text, "application/xml");
  for (const entry of doc.getElementsByTagNameNS("*", "EncryptedData")) {
    const method = entry.getElementsByTagNameNS("*", "EncryptionMethod")[0]?.getAttribute("Algorithm");
    const path = entry.getElementsByTagNameNS("*", "CipherReference")[0]?.getAttribute("URI");
    if (path) found.set(decodeURI(path), locks[method ?? ""] ?? "locked");
  }
  return found;
}

function fontDecoder(fonts: Map<string, Lock>, opf: Document) {
  const id = opf.documentElement.getAttribute("unique-identifier") ?? "";
  const identifiers = [...opf.getElementsByTagNameNS("http://purl.org/dc/elements/1.1/", "identifier")];
  const main = identifiers.find((element) => element.id === id) ?? identifiers[0];
  const uuid = identifiers
    .map((el) => el.textContent?.match(/[\da-f]{8}(-?[\da-f]{4}){3}-?[\da-f]{12}/i)?.[0])
    .find(Boolean);

  const keyFor = async (lock: Lock): Promise<Uint8Array> => {
    if (lock === "adobe") {
      const digits = (uuid ?? "").replace(/-/g, "");
      return Uint8Array.from(
        { length: 16 },
        (_, i) => Number.parseInt(digits.slice(i * 2, i * 2 + 2), 16) || 0,
      );
    }
    const text = new TextEncoder().encode((main?.textContent ?? "").replace(/[ \t\r\n]/g, ""));
    return new Uint8Array(await crypto.subtle.digest("SHA-1", text));
  };

  return async (path: string, bytes: Uint8Array): Promise<Uint8Array<ArrayBuffer>> => {
    const plain = new Uint8Array(bytes);
    const lock = fonts.get(path);
    if (!lock || lock === "locked") return plain;
    const key = await keyFor(lock);
    const end = Math.min(lock === "adobe" ? 1024 : 1040, plain.length);
    for (let i = 0; i < end; i++) plain[i] = (plain[i] ?? 0) ^ (key[i % key.length] ?? 0);
    return plain;
  };
}
