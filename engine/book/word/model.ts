// The content of a word processor document, as far as it is useful on a page of any size. DOCX, DOC and RTF are
// converted to this model, and only `html.ts` decides on its appearance. Lengths are in twips: 15 to a CSS pixel.

import type { BookMetadata } from "../book";

export interface Look {
  bold?: boolean;
  italic?: boolean;
  underline?: boolean;
  strike?: boolean;
  caps?: boolean;
  smallCaps?: boolean;
  hidden?: boolean;
  /** Deleted by a tracked change. */
  deleted?: boolean;
  shift?: "sup" | "sub";
  /** Six hexadecimal digits, like all colours. */
  color?: string;
  highlight?: string;
  /** In half points. */
  size?: number;
  font?: string;
}

export interface Picture {
  /** The picture's data, or its name in the document's archive. */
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
  /** 1 for the highest heading level; 0 or undefined for other text. */
  heading?: number;
  isRtl?: boolean;
  indent?: number;
  /** The number or bullet before a list item. */
  label?: string;
  listLevel?: number;
}

export interface Paragraph extends ParagraphFormat {
  kind: "paragraph";
  inlines: Inline[];
  /** Ends with a line break, after which the same paragraph continues. */
  isUnended?: boolean;
  /** An empty line that must be kept, since it is beside text. */
  isGap?: boolean;
}

export interface CellFormat {
  /** Position of the cell's far edge. */
  edge: number;
  /** Merged with the cell above or the previous one. */
  joins?: "above" | "before";
  fill?: string;
}

export interface RowFormat {
  cells: CellFormat[];
  isRtl?: boolean;
}

export interface Row extends Omit<RowFormat, "cells"> {
  /** In the file, this belongs to the same row as the one above. */
  goesOn?: boolean;
  cells: (CellFormat & { blocks: Block[] })[];
}

export type Block =
  | Paragraph
  | { kind: "table"; rows: Row[] }
  | { kind: "box"; blocks: Block[] }
  /** A web page from the document's archive, to be inserted here. */
  | { kind: "page"; path: string };

export interface EmbeddedFont {
  family: string;
  bold: boolean;
  italic: boolean;
  /** Name of its file in the document's archive. The first 32 bytes are obfuscated with the key. */
  path: string;
  key: number[];
}

export interface WordDocument {
  body: Block[];
  /** Headers and footers. */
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

/** The heading level for a style name. Built-in styles mostly have English names in the file. */
export function headingOfStyle(name: string): number | undefined {
  const level = name.match(
    /^(?:heading|überschrift|titre|título|titolo|заголовок|标题|標題|見出し) ?([1-9])\b/i,
  )?.[1];
  return level ? Number(level) : undefined;
}
