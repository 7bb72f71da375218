// A word processor's document, as much of it as makes sense on a page of any size. DOCX, DOC and RTF are
// read into this shape; `html.ts` alone decides how it looks. Lengths are twips: 15 to a CSS pixel.

import type { BookMetadata } from "../book";

export interface Look {
  bold?: boolean;
  italic?: boolean;
  underline?: boolean;
  strike?: boolean;
  caps?: boolean;
  smallCaps?: boolean;
  hidden?: boolean;
  /** Taken out by a change that was tracked. */
  deleted?: boolean;
  shift?: "sup" | "sub";
  /** Six hexadecimal digits, as are all colours. */
  color?: string;
  highlight?: string;
  /** In half points. */
  size?: number;
  font?: string;
}

export interface Picture {
  /** Its file, or that file's name in the document's archive. */
  source: Uint8Array | string;
  width: number;
  height: number;
  description?: string;
}

export type NoteKind = "footnote" | "endnote" | "comment";

export type Inline = { link?: string } & (
  | { kind: "text"; text: string; look: Look }
  | { kind: "break" }
  | { kind: "picture"; picture: Picture }
  | { kind: "anchor"; name: string }
  | { kind: NoteKind; blocks: Block[] }
  | { kind: "ruby"; base: string; reading: string }
  | { kind: "formula"; mathMl: string }
);

export interface ParagraphFormat {
  align?: "center" | "end";
  /** 1 for a heading of the highest level; 0 or none for other text. */
  heading?: number;
  isRtl?: boolean;
  indent?: number;
  /** The number or bullet before an item of a list. */
  label?: string;
  listLevel?: number;
}

export interface Paragraph extends ParagraphFormat {
  kind: "paragraph";
  inlines: Inline[];
  /** The file has a line break at its end, and more of the same paragraph after it. */
  isUnended?: boolean;
  /** An empty line that counts, since it stands beside a text. */
  isGap?: boolean;
}

export interface CellFormat {
  /** Place of its far edge. */
  edge: number;
  /** It is a part of the cell above it, or of the one before it. */
  joins?: "above" | "before";
  fill?: string;
}

export interface RowFormat {
  cells: CellFormat[];
  isRtl?: boolean;
}

export interface Row extends Omit<RowFormat, "cells"> {
  /** The file has it in one row with what stands above it. */
  goesOn?: boolean;
  cells: (CellFormat & { blocks: Block[] })[];
}

export type Block =
  | Paragraph
  | { kind: "table"; rows: Row[] }
  | { kind: "box"; blocks: Block[] }
  /** A web page in the document's archive, which stands in this place. */
  | { kind: "page"; path: string };

export interface EmbeddedFont {
  family: string;
  bold: boolean;
  italic: boolean;
  /** Its file in the document's archive, whose first 32 bytes are scrambled with the key. */
  path: string;
  key: number[];
}

export interface WordDocument {
  body: Block[];
  /** What stands above and below its pages. */
  margins: Block[];
  metadata?: Partial<BookMetadata>;
  fonts?: EmbeddedFont[];
}

export function textOf({ inlines }: Paragraph): string {
  return inlines
    .map((each) => (each.kind === "text" ? each.text : each.kind === "ruby" ? each.base : ""))
    .join("");
}

export function* paragraphsIn(blocks: Block[]): Generator<Paragraph> {
  for (const block of blocks) {
    if (block.kind === "paragraph") yield block;
    else if (block.kind === "box") yield* paragraphsIn(block.blocks);
    else if (block.kind === "table")
      for (const row of block.rows) for (const cell of row.cells) yield* paragraphsIn(cell.blocks);
  }
}

export function hexColor(red = 0, green = 0, blue = 0): string {
  return (((red & 255) << 16) | ((green & 255) << 8) | (blue & 255)).toString(16).padStart(6, "0");
}

/** The level of a heading by the name of its style. Files name the built-in ones in English, mostly. */
export function headingOfStyle(name: string): number | undefined {
  const level = name.match(
    /^(?:heading|überschrift|titre|título|titolo|заголовок|标题|標題|見出し) ?([1-9])\b/i,
  )?.[1];
  return level ? Number(level) : undefined;
}
