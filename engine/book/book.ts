// The common interface of all formats. Layout, positions, notes, search and speech work on this interface alone.

import type { BookOpenOptions } from "../protocol";
import type { Size } from "../view/imageSize";
import type { CompoundFile } from "./office/compoundFile";
import type { Archive } from "./zip";

/** One document of the book: a chapter or, in fixed layout, a page. */
export interface Section {
  /** Path inside the book, to which links and contents entries refer. */
  href: string;
  /** Path of the file that this one replaces as a fallback. */
  alias?: string;
  /** Approximate length of the text, known without reading it. Only the proportions between sections matter. */
  size: number;
  /** The book's own markup, unchanged, since positions depend on it. An empty document if the file is missing. */
  load(): Promise<Document>;
  /** An approximate tree of the beginning, where that can be read faster. */
  loadStart?(): Promise<Document>;
  /** Not in the reading order, and reached only by links. */
  isAside?: boolean;
  /** The section's step in its canonical fragment identifiers (EPUB CFI). */
  cfi?: string;
  /** The side of a fixed page in a double-page spread; "center" for a page that is shown alone. */
  spread?: "left" | "right" | "center";
  /** Only where it differs from the book's. */
  layout?: Layout;
  /** Paints a fixed page. Its document then contains the invisible text layer. */
  paint?: Painter;
  /**
   * How far down the page the fragment of an address leads, from 0 to 1, if the format has such addresses. Known once the
   * document has been loaded.
   */
  depthOf?(id: string): number | undefined;
  /** The page's size, if it can be had before the text: painting can then start earlier. */
  measure?(): Promise<Size>;
  /**
   * Loads what the document still lacks, after which `load` may return more. Rejects with a `BookError` if that fails.
   */
  complete?(): Promise<void>;
}

/**
 * Paints part of a page at `scale` on a canvas; `left` and `top` are in canvas pixels. A format that can tell where the
 * pictures are on a whole page resolves with them if `findsPictures` is set.
 */
export type Painter = (
  canvas: HTMLCanvasElement,
  part: { scale: number; left: number; top: number; findsPictures?: boolean },
  signal: AbortSignal,
) => Promise<PictureCorners[] | undefined>;

/** The four corners in their order around the picture, in fractions of the page's size. */
export type PictureCorners = readonly (readonly [x: number, y: number])[];

/** "pre-paginated": each section is one page of a fixed size. */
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
  /** Applies to all sections without a layout of their own. */
  layout: Layout;
  /** The direction in which pages follow each other, if the book specifies it. */
  direction?: "ltr" | "rtl";
  /** The pictures are tall strips that should be scrolled. */
  isStrip?: boolean;
  /** Whether places can be given as canonical fragment identifiers that other programs understand. */
  hasCfi: boolean;
  /** Detected encoding, for plain text. */
  charset?: string;
  /** Set if each document is a page of the file, however the file is displayed. */
  pageCount?: number;
  /** The file is truncated, or chapters that it refers to are missing. */
  isIncomplete?: boolean;
  cover(): Promise<Blob | null>;
  /** A picture, style sheet or font by its path inside the book; null if it is missing. */
  resource(path: string): Promise<Blob | null>;
  /** The same for formats that have the bytes in memory, since reading from a blob takes time. */
  resourceBytes?(path: string): Promise<Uint8Array | null>;
  /** Terminates the format's workers. */
  close?(): void;
}

export function isFixedPage(book: Book, section: number): boolean {
  const own = book.sections[section];
  return own !== undefined && (own.layout ?? book.layout) === "pre-paginated";
}

/** The input of a format's module. */
export interface BookFile {
  /** The whole file, or only its beginning for a format that is read by range requests. */
  bytes: Uint8Array;
  url: string;
  size: number;
  /** The options for opening the book; undefined during an import. */
  options?: BookOpenOptions;
  /** File name without its extension, for formats without a title of their own. */
  name: string;
  /** Extension in upper case. */
  format: string;
  charset: string;
  parserRegex: string;
  /** The file as a zip archive, if it is one. */
  archive?: Archive;
  /** The file as an OLE compound file, if it is one. */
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
