// Applies the property modifiers of a DOC to runs, paragraphs and table rows, starting from their styles.

import { codePageOfFont, decodeCodePage, languageOf, looksWestern } from "../office/codePages";
import { type CellFormat, hexColor, type Look, type ParagraphFormat, type RowFormat } from "../word/model";
import { type Change, changesIn, codes } from "./changes";
import type { Run } from "./text";
import { i16, i32, u8, u16, u32, type WordFile } from "./wordFile";

export interface RunFormat extends Look {
  /** The code page of text from versions before Word 97, if the font or the language implies one. */
  fontCodePage?: number;
  language?: number;
  /** Offset of a picture in the data stream. */
  picture?: number;
  isFieldData?: boolean;
  symbol?: { text: string; font?: string };
}

export interface DocParagraph extends ParagraphFormat {
  list?: number;
  oldListLevel?: number;
  firstLine?: number;
  depth: number;
  endsInnerCell?: boolean;
  endsRow?: boolean;
  row: RowFormat;
}

interface Style {
  /** The built-in style on which it is based: 1 to 9 are the headings. */
  kind: number;
  base: number;
  paragraph: Change[];
  run: Change[];
}

/**
 * Colour modifiers give an index into this list, so its order matters: 6 is red. An index past the
 * end gives no colour.
 */
const palette = [
  "",
  "000000",
  "0000ff",
  "00ffff",
  "00ff00",
  "ff00ff",
  "ff0000",
  "ffff00",
  "ffffff",
  "000080",
  "008080",
  "008000",
  "800080",
  "800000",
  "808000",
  "808080",
  "c0c0c0",
];
const switches = new Map(
  (["bold", "italic", "strike", "smallCaps", "caps", "hidden", "deleted"] as const).map((key) => [
    codes[key],
    key,
  ]),
);

export class Formats {
  readonly #fonts: { name: string; codePage?: number }[];
  readonly #styles: (Style | undefined)[];
  /**
   * The look of a paragraph style before a run's own changes. Entries can be shared because
   * `#changed` works on a copy.
   */
  readonly #looks = new Map<number, RunFormat>();
  #guessed: number | undefined;

  constructor(readonly file: WordFile) {
    this.#fonts = fontsOf(file);
    this.#styles = stylesOf(file);
  }

  decode({ bytes, width }: Run, format: RunFormat): string {
    const { version, main } = this.file;
    if (version === 8) return decodeCodePage(bytes, width === 2 ? 1200 : 1252);
    if (u16(main, 0x14) === 256) return decodeCodePage(bytes, 10000);
    // In East Asian Word 95, every character has two bytes in its code page, with the lead byte last.
    const text = width === 2 ? bytes.map((_, i) => u8(bytes, i ^ 1)).filter(Boolean) : bytes;
    // In order of preference. 1252 counts as no answer, so with a Western font and a run language
    // that implies 1251, the text is read as 1251.
    const named = [
      format.fontCodePage,
      languageOf(format.language ?? 0).codePage,
      languageOf(u16(main, 6)).codePage,
    ];
    const own = named.find((codePage) => codePage && codePage !== 1252);
    // If every font claims to be Western but the text is not, the code page of another font in the document is used.
    if (!own && (width === 2 || !looksWestern(text)))
      this.#guessed ??= this.#fonts.find((font) => font.codePage)?.codePage;
    return decodeCodePage(text, own ?? this.#guessed ?? 1252);
  }

  /**
   * Layers the defaults, the paragraph style with its ancestors, the character style and last the
   * run's own changes. The character style comes before the other changes wherever its modifier
   * stands in the list, since switch values from 128 on refer to it.
   */
  run(paragraphStyle: number, changes: Change[]): RunFormat {
    let base = this.#looks.get(paragraphStyle);
    if (!base) {
      const font = this.#fonts[this.file.version === 8 ? u16(this.file.table("styles"), 14) : 0];
      base = this.#withStyle({ size: 20, font: font?.name, fontCodePage: font?.codePage }, paragraphStyle);
      this.#looks.set(paragraphStyle, base);
    }
    const own = changes.find(([code]) => code === codes.runStyle);
    return this.#changed(own ? this.#withStyle(base, u16(own[1], 0)) : base, changes);
  }

  paragraph(style: number, changes: Change[]): DocParagraph {
    const format: DocParagraph = { depth: 0, row: { cells: [] } };
    // The oldest ancestor comes first. The built-in kind sets the heading before the style's own
    // modifiers, so that an outline level can replace it.
    for (const { kind, paragraph } of this.#lineOf(style)) {
      if (kind >= 1 && kind <= 9) format.heading = kind;
      this.#changeParagraph(format, paragraph);
    }
    this.#changeParagraph(format, changes);
    // A negative first line moves the whole indent: 720 with -360 gives 360. A positive one leaves
    // it at 720.
    return { ...format, indent: (format.indent ?? 0) + Math.min(0, format.firstLine ?? 0) };
  }

  /** A style, preceded by all styles on which it is based. */
  #lineOf(index: number): Style[] {
    const line: Style[] = [];
    // The limit ends the walk if styles are based on each other in a circle.
    for (let style = this.#styles[index]; style && line.length < 20; style = this.#styles[style.base])
      line.unshift(style);
    return line;
  }

  #withStyle(format: RunFormat, style: number): RunFormat {
    return this.#lineOf(style).reduce((before, { run }) => this.#changed(before, run), format);
  }

  #changed(before: RunFormat, changes: Change[]): RunFormat {
    // `before` stays as it was, so a repeated switch does not flip twice: if the style is bold,
    // 129 gives not bold however often it occurs, and 128 gives bold.
    const format = { ...before };
    for (const [code, value] of changes) {
      const [byte, word] = [u8(value, 0), u16(value, 0)];
      const key = switches.get(code);
      // Values from 128 on mean the same as in the style, or the opposite.
      if (key) format[key] = byte < 128 ? byte > 0 : Boolean(before[key]) !== (byte === 129);
      else if (code === codes.underline) format.underline = byte > 0;
      else if (code === codes.shift) format.shift = byte === 1 ? "sup" : byte === 2 ? "sub" : undefined;
      else if (code === codes.size) format.size = word;
      else if (code === codes.colorIndex) format.color = palette[byte];
      else if (code === codes.color) format.color = colorAt(value, 0);
      else if (code === codes.highlight) format.highlight = palette[byte];
      else if (code === codes.language) format.language = word;
      else if (code === codes.picture) format.picture = u32(value, 0);
      else if (code === codes.isFieldData) format.isFieldData = byte > 0;
      else if (code === codes.symbol)
        format.symbol = { text: String.fromCharCode(u16(value, 2)), font: this.#fonts[word]?.name };
      else if (code === codes.font)
        [format.font, format.fontCodePage] = [this.#fonts[word]?.name, this.#fonts[word]?.codePage];
    }
    return format;
  }

  /**
   * Changes the format in place, so the last modifier wins. `depth` counts how far modifiers from
   * the data stream have led to further ones, not the nesting of tables; two such steps are
   * followed, so data that refers to itself cannot loop.
   */
  #changeParagraph(format: DocParagraph, changes: Change[], depth = 0): void {
    const { data, version } = this.file;
    for (const [code, value] of changes) {
      const byte = u8(value, 0);
      if (code === codes.align || code === codes.oldAlign)
        format.align = byte === 1 ? "center" : byte === 2 ? "end" : undefined;
      else if (code === codes.indent || code === codes.oldIndent) format.indent = i16(value, 0);
      else if (code === codes.firstLine || code === codes.oldFirstLine) format.firstLine = i16(value, 0);
      else if (code === codes.rtl) format.isRtl = byte > 0;
      else if (code === codes.outlineLevel) format.heading = byte < 9 ? byte + 1 : 0;
      else if (code === codes.list) format.list = Math.abs(i16(value, 0));
      else if (code === codes.listLevel) format.listLevel = byte;
      else if (code === codes.oldListLevel) format.oldListLevel = byte;
      else if (code === codes.inTable) format.depth = byte ? Math.max(1, format.depth) : 0;
      else if (code === codes.tableDepth) format.depth = i32(value, 0);
      else if (code === codes.endsInnerCell) format.endsInnerCell = byte > 0;
      else if (code === codes.endsRow || code === codes.endsInnerRow) format.endsRow = byte > 0;
      else if ((code === codes.moreProperties || code === codes.tableProperties) && depth < 2) {
        // The value is an offset in the data stream, where two bytes with the size precede the
        // modifiers: at 100 with size 12, they lie from 102 to 114.
        const at = u32(value, 0);
        this.#changeParagraph(
          format,
          changesIn(data.subarray(at + 2, at + 2 + u16(data, at)), version),
          depth + 1,
        );
      } else changeRow(format.row, [code, value], version);
    }
  }
}

/**
 * The cell definition replaces the whole list, so fills and joins take effect only if they come
 * after it. Other codes that reach this point are ignored.
 */
function changeRow(row: RowFormat, [code, value]: Change, version: number): void {
  if (code === codes.rtlRow) row.isRtl = u8(value, 0) > 0;
  else if (code === codes.cellFills)
    for (const [i, cell] of row.cells.entries()) cell.fill = colorAt(value, i * 10 + 4);
  else if (code === codes.joinCell) {
    const cell = row.cells[u8(value, 0)];
    if (cell) cell.joins = u8(value, 1) === 1 ? "above" : undefined;
  } else if (code === codes.cells) {
    const count = u8(value, 0);
    // After the count comes one more edge than there are cells, then a record per cell. With 3
    // cells the edges are at 1, 3, 5 and 7; the first is skipped, as each cell keeps its far edge,
    // and the records begin at 9.
    row.cells = Array.from({ length: count }, (_, i): CellFormat => {
      const flags = u16(value, 3 + count * 2 + i * (version === 8 ? 20 : 10));
      return {
        edge: i16(value, 3 + i * 2),
        joins: version === 8 && (flags & 0x60) === 0x20 ? "above" : (flags & 3) === 2 ? "before" : undefined,
      };
    });
  }
}

/** The fourth byte is set for the automatic colour. */
function colorAt(bytes: Uint8Array, at: number): string | undefined {
  // Past the end of the value the fourth byte is undefined, not 0, so a cell without a fill gets
  // no colour.
  return bytes[at + 3] === 0 ? hexColor(bytes[at], bytes[at + 1], bytes[at + 2]) : undefined;
}

function fontsOf(file: WordFile): { name: string; codePage?: number }[] {
  const table = file.table("fonts");
  const isNew = file.version === 8;
  const fonts = [];
  for (let at = isNew ? 4 : 2; at < table.length && fonts.length < 0xffff; at += u8(table, at) + 1) {
    const names = decodeCodePage(
      table.subarray(at + (isNew ? 40 : 6), at + u8(table, at) + 1),
      isNew ? 1200 : 1252,
    );
    const name = names.split("\0")[0] ?? "";
    const codePage = codePageOfFont(name, u8(table, at + 4));
    // The Western code page is stored as none, so `decode` looks on to the languages and never
    // takes it from a font as the guess.
    fonts.push({ name, codePage: codePage === 1252 ? undefined : codePage });
  }
  return fonts;
}

function stylesOf(file: WordFile): (Style | undefined)[] {
  const table = file.table("styles");
  const headSize = u16(table, 4);
  let at = 2 + u16(table, 0);
  // Styles are referred to by index, so an empty entry keeps its place. At most 4095 entries are
  // read, so the base 4095 never finds a style.
  return Array.from({ length: Math.min(u16(table, 2), 0xfff) }, () => {
    const style = table.subarray(at + 2, at + 2 + u16(table, at));
    at += 2 + style.length;
    if (!style.length) return undefined;
    // Skips the head and the name. In version 8, a head of 18 bytes and a name of 6 characters
    // lead to 18 + 4 + 12 = 34.
    let next = headSize + (file.version === 8 ? 4 + u16(style, headSize) * 2 : 2 + u8(style, headSize));
    const list = (skipped: number) => {
      // A list starts at an even position with its size: from 35, the size is at 36 and the
      // content at 38. Each call moves `next` on, so the paragraph list must be taken before the
      // run list.
      const start = next + (next & 1) + 2;
      next = start + u16(style, start - 2);
      return changesIn(style.subarray(start + skipped, next), file.version);
    };
    const type = u16(style, 2) & 15;
    const paragraph = type === 1 ? list(2) : [];
    return {
      kind: u16(style, 0) & 0xfff,
      base: u16(style, 2) >> 4,
      paragraph,
      run: type <= 2 ? list(0) : [],
    };
  });
}
