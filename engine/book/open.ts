// Detects a file's format, by its content first and its name second, and calls the module for it.

import { BookError } from "../host";
import { loadPart, type Parts } from "../parts/load";
import { engineErrorTexts } from "../protocol";
import type { Book, BookFile, OpenBook } from "./book";
import { openEpub } from "./epub/epub";
import { openFb2 } from "./fb2/fb2";
import { openMarkdown } from "./markdown";
import { openMarkup } from "./markupFile";
import { isMhtml, openMhtml } from "./mhtml";
import { isMobi, openMobi } from "./mobi/mobi";
import {
  type CompoundFile,
  isCompoundFile,
  isEncryptedPackage,
  openCompoundFile,
} from "./office/compoundFile";
import { openPlainText } from "./plainText";
import { fetchStart } from "./ranges";
import { openRemoteZip } from "./remoteZip";
import { isTextNamedDoc, isWordFile } from "./word/kinds";
import { type Archive, isZip, openZip } from "./zip";

export interface FormatModule {
  /** Whether the file is of this format, whatever it is called. */
  matches(file: BookFile): boolean;
  /** The extensions for which the format is used if no format recognises the content. */
  extensions: string[];
  open: OpenBook;
  /**
   * Files may be larger than the memory. The module is chosen by the file's beginning,
   * and loads the rest by range requests.
   */
  isRanged?: boolean;
}

type FormatPart = {
  [Name in keyof Parts]: Parts[Name] extends { open: OpenBook } ? Name : never;
}[keyof Parts];

/** For formats that few books have: the module is a separate script, loaded for the first such book. */
function inPart(name: FormatPart): OpenBook {
  return async (file) => {
    const part: { open: OpenBook } = await loadPart(name);
    return part.open(file);
  };
}

/** A new format is a module and an entry here. Formats that are recognised by their content come first. */
const formats: FormatModule[] = [
  {
    matches: ({ bytes, format }) => (format === "PDF" ? /%PDF-/ : /^%PDF-\d/).test(headOf(bytes)),
    extensions: ["PDF"],
    open: inPart("pdf"),
    isRanged: true,
  },
  {
    // Comics often have the extension of another archive type.
    matches: ({ bytes, format }) => format.startsWith("CB") && isPacked(bytes),
    extensions: ["CBR", "CB7", "CBT", "CBZ"],
    open: inPart("comic"),
    isRanged: true,
  },
  {
    matches: ({ archive }) => isEpub(archive),
    extensions: ["EPUB"],
    open: openEpub,
  },
  {
    matches: ({ bytes }) =>
      /^(AT&T)?FORM.{4}(DJV[MU]|[BP]M44)/s.test(String.fromCharCode(...bytes.subarray(0, 16))),
    extensions: ["DJVU", "DJV"],
    open: inPart("djvu"),
  },
  {
    matches: ({ archive }) => Boolean(archive?.names.some((name) => /\.f(dseq|page)(\/|$)/i.test(name))),
    extensions: ["XPS", "OXPS"],
    open: inPart("xps"),
  },
  {
    matches: ({ archive }) => Boolean(archive?.size("ppt/presentation.xml")),
    extensions: ["PPTX"],
    open: inPart("pptx"),
  },
  {
    matches: ({ compound }) => Boolean(compound?.names.includes("PowerPoint Document")),
    extensions: ["PPT"],
    open: inPart("ppt"),
  },
  {
    matches: ({ archive }) => Boolean(archive?.size("OFD.xml")),
    extensions: ["OFD"],
    open: inPart("ofd"),
  },
  {
    matches: isWordFile,
    extensions: ["DOCX", "DOC", "RTF"],
    open: inPart("word"),
  },
  {
    matches: ({ bytes }) => headOf(bytes).startsWith("ITSF"),
    extensions: ["CHM"],
    open: inPart("chm"),
  },
  {
    matches: ({ bytes }) => isMobi(bytes),
    extensions: ["MOBI", "AZW", "AZW3"],
    open: openMobi,
  },
  {
    matches: ({ bytes, archive }) =>
      /<FictionBook[\s>]/.test(headOf(bytes)) || Boolean(archive?.names.some((name) => /\.fb2$/i.test(name))),
    extensions: ["FB2"],
    open: openFb2,
  },
  {
    matches: ({ bytes }) => isMhtml(headOf(bytes)),
    extensions: ["MHTML", "MHT"],
    open: openMhtml,
  },
  {
    matches: ({ bytes }) =>
      /^\W*<(?:\?xml|!doctype html|html)[\s>]/i.test(headOf(bytes).replace(/<!--[\s\S]*?(?:-->|$)/g, "")),
    extensions: ["HTML", "HTM", "XHTML", "XML"],
    open: openMarkup,
  },
  {
    matches: () => false,
    extensions: ["MD"],
    open: openMarkdown,
  },
  {
    matches: isTextNamedDoc,
    extensions: ["TXT"],
    open: openPlainText,
  },
];

function isEpub(archive: Archive | undefined): boolean {
  return archive?.names.some((name) => /^META-INF\/container\.xml$|\.opf$/i.test(name)) ?? false;
}

/** The first characters of a text file. Removing zero bytes makes UTF-16 readable, too. */
function headOf(bytes: Uint8Array): string {
  return new TextDecoder("latin1").decode(bytes.subarray(0, 4096)).replace(/\0/g, "");
}

/** Whether it is a RAR, 7z, zip, tar, xz, bzip2 or gzip archive. */
function isPacked(bytes: Uint8Array): boolean {
  return (
    /^(Rar!|7z|PK|\xfd7zXZ|BZh)|ustar/.test(headOf(bytes.subarray(0, 263))) ||
    (bytes[0] === 0x1f && bytes[1] === 0x8b)
  );
}

async function fetchFile(url: string, signal?: AbortSignal): Promise<Uint8Array> {
  try {
    const response = await fetch(url, { signal });
    if (response.ok) return new Uint8Array(await response.arrayBuffer());
  } catch (error) {
    throw new BookError(engineErrorTexts.notFound, error);
  }
  throw new BookError(engineErrorTexts.notFound);
}

export async function openBook(
  wanted: Omit<BookFile, "bytes" | "size" | "archive" | "compound">,
  signal?: AbortSignal,
): Promise<Book> {
  const ranged = formats.filter(({ isRanged }) => isRanged);
  if (ranged.some(({ extensions }) => extensions.includes(wanted.format))) {
    const start = { ...wanted, ...(await fetchStart(wanted.url, signal)) };
    const format = ranged.find(({ matches }) => matches(start));
    if (format) return format.open(start);
    if (!start.size) throw new BookError(engineErrorTexts.damaged);
  }
  if (wanted.format === "EPUB") {
    const archive = await openRemoteZip(wanted.url, wanted.options !== undefined, signal);
    if (isEpub(archive)) return openEpub({ archive });
  }
  const bytes = await fetchFile(wanted.url, signal);
  const source = { ...wanted, bytes, size: bytes.length };
  if (!source.bytes.length) throw new BookError(engineErrorTexts.damaged);
  const file: BookFile = { ...source, archive: archiveIn(source.bytes), compound: compoundIn(source.bytes) };
  const format =
    formats.find((candidate) => candidate.matches(file)) ??
    formats.find((candidate) => candidate.extensions.includes(file.format));
  if (!format) throw new BookError(engineErrorTexts.unsupported);
  const book = await format.open(file);
  if (!book.sections.length)
    throw new BookError(file.archive?.isCut ? engineErrorTexts.damaged : engineErrorTexts.empty);
  if (file.archive?.isCut) book.isIncomplete = true;
  return book;
}

function archiveIn(bytes: Uint8Array): Archive | undefined {
  if (!isZip(bytes)) return undefined;
  const archive = openZip(bytes);
  if (archive.names.length) return archive;
  // Encrypted entries have been left out. A flag of the first one tells whether there are any.
  throw new BookError((bytes[6] ?? 0) & 1 ? engineErrorTexts.protected : engineErrorTexts.damaged);
}

function compoundIn(bytes: Uint8Array): CompoundFile | undefined {
  if (!isCompoundFile(bytes)) return undefined;
  const compound = openCompoundFile(bytes);
  if (isEncryptedPackage(compound)) throw new BookError(engineErrorTexts.protected);
  return compound;
}
