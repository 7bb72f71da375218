// The shape that every format turns its file into. All that the reader does (layout, positions,
// notes, search, speech) works on this shape alone.

import type { BookOpenOptions } from "../protocol";
import type { Size } from "../view/imageSize";
import type { CompoundFile } from "./office/compoundFile";
import type { Archive } from "./zip";

/** One document of the book: a chapter, or a page in a book of fixed pages. */
export interface Section {
  /** Address inside the book; links and contents entries lead to it. */
  href: string;
  /** Another address that leads here: of the file that this one stands in for. */
  alias?: string;
  /** Rough length of its text, known without reading it; only ratios between sections count. */
  size: number;
  /** The book's own tree, untouched: positions count on it. A missing file gives an empty one. */
  load(): Promise<Document>;
  /** A rough tree of its first lines, where that is quicker to have. */
  loadStart?(): Promise<Document>;
  /** Outside the reading order: reached by links only. */
  isAside?: boolean;
  /** Step of the section in the book's package, for canonical fragment identifiers. */
  cfi?: string;
  /** Where a fixed page stands in a spread; in the "center" it stands alone. */
  spread?: "left" | "right" | "center";
  /** Where it is not that of its book. */
  layout?: Layout;
  /** Of a fixed page that is a painting; its document then holds its text, which is not seen. */
  paint?: Painter;
  /** Its size, where that is known before its text: the painting then need not wait. */
  measure?(): Promise<Size>;
  /** Gets what the document lacks so far: afterwards `load` may give more. A `BookError` says why it can't be had. */
  complete?(): Promise<void>;
}

/** Fills a canvas with a part of a page that is drawn at `scale`; `left` and `top` are in dots of the canvas. */
export type Painter = (
  canvas: HTMLCanvasElement,
  part: { scale: number; left: number; top: number },
  signal: AbortSignal,
) => Promise<void>;

/** "pre-paginated": a section is one page of a fixed size. */
export type Layout = "reflowable" | "pre-paginated";

export interface ContentsItem {
  label: string;
  href: string;
  subitems: ContentsItem[];
}

export interface BookMetadata {
  title: string;
  author: string;
  description: string;
  publisher: string;
  published: string;
  modified: string;
  identifier: string;
  language: string;
  subject: string;
  rights: string;
  isbn: string;
}

export interface Book {
  metadata: BookMetadata;
  sections: Section[];
  contents: ContentsItem[];
  /** Of every section that names none of its own. */
  layout: Layout;
  /** Side on which the next page lies, when the book says so. */
  direction?: "ltr" | "rtl";
  /** Its pictures are strips higher than any page, to be scrolled through. */
  isStrip?: boolean;
  /** Whether sections have canonical fragment identifiers that other programs understand. */
  hasCfi: boolean;
  /** Detected encoding, for plain text. */
  charset?: string;
  /** Where the documents are the file's own pages, however it is read. */
  pageCount?: number;
  /** The file breaks off, or lacks chapters that it names. */
  isIncomplete?: boolean;
  cover(): Promise<Blob | null>;
  /** A picture, sheet or font by its address inside the book; null when the book lacks it. */
  resource(path: string): Promise<Blob | null>;
  /** The same from a format that has the bytes at hand: looking into a blob takes its time. */
  resourceBytes?(path: string): Promise<Uint8Array | null>;
  /** Lets go of its workers. */
  close?(): void;
}

export function isFixedPage(book: Book, section: number): boolean {
  const own = book.sections[section];
  return own !== undefined && (own.layout ?? book.layout) === "pre-paginated";
}

/** What a format module gets. */
export interface BookFile {
  /** All of it; only its start for a format that is read by ranges. */
  bytes: Uint8Array;
  url: string;
  size: number;
  /** How it is to be read; absent when it is only imported. */
  options?: BookOpenOptions;
  /** File name without its extension, for formats that know no title of their own. */
  name: string;
  /** Extension in upper case. */
  format: string;
  charset: string;
  parserRegex: string;
  /** The file as an archive, when it is one. */
  archive?: Archive;
  /** The file as the container of the old Office formats, when it is one. */
  compound?: CompoundFile;
}

export type OpenBook = (file: BookFile) => Promise<Book>;

export const emptyMetadata: BookMetadata = {
  title: "",
  author: "",
  description: "",
  publisher: "",
  published: "",
  modified: "",
  identifier: "",
  language: "",
  subject: "",
  rights: "",
  isbn: "",
};
