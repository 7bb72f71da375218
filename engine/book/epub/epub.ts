// EPUB: a zip archive with a package document that lists the chapters in order.

import { BookError } from "../../host";
import { engineErrorTexts } from "../../protocol";
import type { Book, BookFile, Section } from "../book";
import { decodeAddress } from "../links";
import { emptyDocument } from "../markup";
import type { Archive } from "../zip";
import { chapterFor, loadChapter, loadStart, pictureFor } from "./chapter";
import { readContents } from "./contents";
import { readings } from "./mendEpub";
import { type Package, readPackage, readXml, type SpineEntry } from "./package";

/**
 * Finds the package, then reads the encryption and the contents, which don't depend on each other,
 * at the same time. Chapters are not loaded here, except for the one that decides about `isStrip`.
 */
export async function openEpub({ archive }: Pick<BookFile, "archive">): Promise<Book> {
  if (!archive) throw new BookError(engineErrorTexts.damaged);
  const parsed = await findPackage(archive);
  const [fonts, contents] = await Promise.all([readEncryption(archive), readContents(archive, parsed)]);
  // Shops often leave the cover page unencrypted, so an encrypted chapter decides.
  if (parsed.spine.some(({ item }) => fonts.get(item.path) === "locked")) {
    throw new BookError(engineErrorTexts.protected);
  }
  const sections = parsed.spine.map((entry) => sectionOf(archive, entry));
  // Missing chapters are cut off at both ends but stay in between. With sizes 0, 5, 0, 7, 0 the
  // middle three sections remain, and the book counts as incomplete.
  const present = sections.map(({ size }) => size > 0);
  const decode = fontDecoder(fonts, parsed);

  // For a file in the manifest, this picks a picture from its fallback chain if there is one. For
  // others, the type is derived from the name.
  const fileAt = (path: string) => {
    const item = parsed.items.get(path);
    return item ? pictureFor(item) : { path, type: typeByName(path) };
  };
  const resourceBytes = async (wanted: string) => {
    const { path } = fileAt(wanted);
    const bytes = await archive.read(path);
    // Uses the path after the fallback, since that is the file whose bytes were read.
    return bytes && decode(path, bytes);
  };
  const resource = async (path: string) => {
    const bytes = await resourceBytes(path);
    return bytes && new Blob([new Uint8Array(bytes)], { type: fileAt(path).type });
  };

  // Only a scrolled book can be a strip. Its first regular section is loaded to see whether it has
  // pictures and no text.
  const first = parsed.isScrolled && sections.find(({ isAside }) => !isAside);
  const { body } = first ? await first.load() : {};

  return {
    isStrip: Boolean(body?.querySelector("img, svg")) && !body?.textContent?.trim(),
    metadata: parsed.metadata,
    sections: sections.slice(present.indexOf(true), present.lastIndexOf(true) + 1),
    contents,
    layout: parsed.layout,
    direction: parsed.direction,
    hasCfi: true,
    isIncomplete: present.includes(false),
    cover: async () => (parsed.cover ? resource(parsed.cover.path) : null),
    resource,
    resourceBytes,
  };
}

function sectionOf(archive: Archive, { item, ...entry }: SpineEntry): Section {
  // `href` may be that of a fallback, so `alias` keeps the path of the spine item itself. If
  // nothing in the chain can be shown, the item's own path and size are used.
  const shown = chapterFor(item);
  const href = (shown ?? item).path;
  const size = archive.size(href);
  return {
    ...entry,
    href,
    alias: item.path,
    size,
    // Missing chapters are skipped, but keep their index.
    isAside: entry.isAside || !shown || !size,
    load: async () => (shown ? loadChapter(archive, shown) : emptyDocument()),
    loadStart: shown && (() => loadStart(archive, shown)),
  };
}

/**
 * Takes the first reading of the archive in which at least one chapter has content. A package
 * whose chapters are all missing is passed over, and if no reading fits, the book is reported as
 * damaged.
 */
async function findPackage(original: Archive): Promise<Package> {
  for (const archive of readings(original)) {
    const parsed = await readPackage(archive);
    if (parsed?.spine.some(({ item }) => archive.size((chapterFor(item) ?? item).path))) return parsed;
  }
  throw new BookError(engineErrorTexts.damaged);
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

/**
 * Without a dot, the whole path is looked up. An unknown ending gives an empty type.
 */
function typeByName(path: string): string {
  return types[path.slice(path.lastIndexOf(".") + 1).toLowerCase()] ?? "";
}

type Lock = "idpf" | "adobe" | "locked";

const locks: Record<string, Lock> = {
  "http://www.idpf.org/2008/embedding": "idpf",
  "http://ns.adobe.com/pdf/enc#RC": "adobe",
};

/** Fonts are often obfuscated with a key that is in the book. Any other encryption is DRM. */
async function readEncryption(archive: Archive): Promise<Map<string, Lock>> {
  // Maps the path of each encrypted file to its method. A file that isn't listed is stored
  // plainly.
  const found = new Map<string, Lock>();
  // Nearly all books lack this file, and a look-up of a missing name compares all names in the archive.
  const name = archive.names.find((each) => /^META-INF\/encryption\.xml$/i.test(each));
  const root = name ? await readXml(archive, name) : null;
  for (const entry of root?.getElementsByTagNameNS("*", "EncryptedData") ?? []) {
    const method = entry.getElementsByTagNameNS("*", "EncryptionMethod")[0]?.getAttribute("Algorithm");
    const path = entry.getElementsByTagNameNS("*", "CipherReference")[0]?.getAttribute("URI");
    // The address is decoded so that it matches the paths of the manifest. An unknown or missing
    // algorithm counts as locked.
    if (path) found.set(decodeAddress(path), locks[method ?? ""] ?? "locked");
  }
  return found;
}

function fontDecoder(fonts: Map<string, Lock>, { identifiers, metadata }: Package) {
  // The first identifier that contains a UUID counts, with or without hyphens.
  const uuid = identifiers
    .map((id) => id.match(/[\da-f]{8}(-?[\da-f]{4}){3}-?[\da-f]{12}/i)?.[0])
    .find(Boolean);

  const keyFor = async (lock: Lock): Promise<Uint8Array> => {
    if (lock === "adobe") {
      // Each pair of hexadecimal digits gives one byte, 16 in all: "1f" becomes 31.
      const digits = (uuid ?? "").replace(/-/g, "");
      return Uint8Array.from(
        { length: 16 },
        (_, i) => Number.parseInt(digits.slice(i * 2, i * 2 + 2), 16) || 0,
      );
    }
    // This method hashes the book's main identifier instead, without its spaces, which gives a key
    // of 20 bytes.
    const text = new TextEncoder().encode(metadata.identifier.replace(/ /g, ""));
    return new Uint8Array(await crypto.subtle.digest("SHA-1", text));
  };

  return async (path: string, bytes: Uint8Array): Promise<Uint8Array> => {
    const lock = fonts.get(path);
    if (!lock || lock === "locked") return bytes;
    // Works on a copy, so that the bytes passed in stay as they were.
    const plain = new Uint8Array(bytes);
    const key = await keyFor(lock);
    // Only the beginning of a font is scrambled: 64 rounds of the 16-byte key, or 52 rounds of the
    // 20-byte one. A shorter font ends the loop early.
    const end = Math.min(lock === "adobe" ? 1024 : 1040, plain.length);
    // XOR undoes itself, so applying the repeated key again restores the font. With 20 bytes, byte
    // 20 uses the first key byte again.
    for (let i = 0; i < end; i++) plain[i] = (plain[i] ?? 0) ^ (key[i % key.length] ?? 0);
    return plain;
  };
}
