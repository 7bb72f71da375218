// RTF. Reads the groups in order. Changes to the formatting end with their group.

import { decodeCodePage, isDoubleByte, looksWestern } from "../office/codePages";
import { isSymbolFont } from "../office/symbols";
import {
  type Block,
  type CellFormat,
  type Look,
  type ParagraphFormat,
  paragraphsIn,
  type RowFormat,
  textOf,
  type WordDocument,
} from "../word/model";
import { nextLabel } from "../word/numbering";
import { Story } from "../word/story";
import { findGroups, type Group, groupsIn, isGroup, isText, parseGroups, type Word, wordIn } from "./groups";
import { type Font, type Header, headerOf, plainText } from "./header";
import { pictureIn } from "./picture";

/**
 * States are never modified, only replaced by changed copies. That is why a group can hand its
 * state to nested groups and still have the old one when they end.
 */
interface State {
  look: Look;
  /**
   * The entry of the font table, needed to decode bytes. `look.font` has just the name, for
   * display.
   */
  font?: Font;
  paragraph: ParagraphFormat & { depth: number; list?: number; firstLine?: number };
  /** The number of fallback characters after a Unicode character, for readers without Unicode (`\uc`). */
  standIns: number;
  /** Whether the text has two bytes for each character, whatever its font says. */
  isDouble?: boolean;
}

const signs = new Map(
  Object.entries({
    tab: "\t",
    emdash: "—",
    endash: "–",
    emspace: "\u2003",
    enspace: "\u2002",
    qmspace: " ",
    bullet: "•",
    lquote: "‘",
    rquote: "’",
    ldblquote: "“",
    rdblquote: "”",
    "~": "\u00a0",
    _: "-",
    zwj: "\u200d",
    zwnj: "\u200c",
    ltrmark: "\u200e",
    rtlmark: "\u200f",
    page: " ",
  }),
);
/**
 * Words that turn a property on, or off if their number is 0.
 */
const switches = new Map<string, "bold" | "italic" | "strike" | "caps" | "smallCaps" | "hidden" | "deleted">([
  ["b", "bold"],
  ["i", "italic"],
  ["strike", "strike"],
  ["striked", "strike"],
  ["caps", "caps"],
  ["scaps", "smallCaps"],
  ["v", "hidden"],
  ["deleted", "deleted"],
]);
/** Groups without text of the document that are not marked as optional. */
const unshown =
  /^(fonttbl|colortbl|stylesheet|info|listtable|listoverridetable|revtbl|filetbl|nonshppict|nonesttables|objdata|pn|xe|tc|txe|rxe|a?ftn(sepc?|cn)|sp|template|private)$/;
/** Optional groups that are read like any other. */
const shown = /^(shppict|nesttableprops|ud|fldinst|cs|result)$/;

export function readRtf(bytes: Uint8Array): WordDocument {
  const root = parseGroups(bytes);
  const header = headerOf(root);
  // Filled while the body is read, by the flow of the body and by the flows nested in it, which
  // all get this same array.
  const margins: Block[] = [];
  const flow = new Flow(header, margins);
  const body = flow.read(root, flow.plain({ look: {}, paragraph: { depth: 0 }, standIns: 1 }));

  return { body, margins, metadata: header.metadata };
}

/**
 * Turns one run of text into blocks. Notes, boxes, headers and list labels each get a flow of
 * their own, so their paragraphs, rows and pending fallback bytes don't mix with those around
 * them. The header is shared, and with it the lists and fonts.
 */
class Flow {
  readonly #story = new Story();
  /**
   * Stays in force after a row ends, so a row without its own `trowd` has the cells of the
   * previous one.
   */
  #row: RowFormat = { cells: [] };
  #cell: Omit<CellFormat, "edge"> = {};
  /** The list label that the file contains for the current paragraph. */
  #label: string | undefined;
  #skipped = 0;
  /** The formatting of the last text, since the last paragraph may lack its end mark. */
  #last: State | undefined;

  constructor(
    readonly header: Header,
    readonly margins: Block[],
  ) {}

  read(group: Group, state: State): Block[] {
    // Nested text starts outside any table and list, even if its group is inside a cell. The look
    // is kept.
    this.#walk(group, { ...state, paragraph: { depth: 0 } });
    if (this.#last && this.#story.isInParagraph) this.#endParagraph(this.#last);
    return this.#story.finish();
  }

  /**
   * The size has the unit of `fs`, half-points, so 24 means 12 points. Paragraph formatting and
   * `standIns` stay as they are.
   */
  plain(state: State): State {
    const font = this.header.fonts.get(this.header.defaultFont);
    return { ...state, font, look: { size: 24, font: font?.name } };
  }

  #apart(group: Group, state: State): Block[] {
    return new Flow(this.header, this.margins).read(group, state);
  }

  #walk(group: Group | undefined, outer: State): void {
    let state = outer;
    for (const item of group?.items ?? []) {
      if (isText(item)) this.#text(item, state);
      else {
        // Fallback bytes must directly follow their character, so any word or group cancels those
        // still due. This has to come before `#act`, which sets a new number for `u`.
        this.#skipped = 0;
        if (isGroup(item)) this.#group(item, state);
        else if (!this.#act(item, state) && !this.#changeRow(item)) state = this.#changed(state, item);
      }
    }
    this.#skipped = 0;
  }

  #text(all: Uint8Array, state: State): void {
    const bytes = all.subarray(this.#skipped);
    // If the text is shorter than the fallback, the rest is due from the next text: with 2 to skip
    // and 1 byte here, 1 remains.
    this.#skipped = Math.max(0, this.#skipped - all.length);
    // The font is the shared entry of the header. Clearing its code page below therefore affects
    // all later text in this font, in other flows too.
    const { font = { name: "" } } = state;
    // Many programs declare every font as Western.
    if (font.codePage === 1252 && this.header.codePage !== 1252 && !looksWestern(bytes))
      font.codePage = undefined;
    // In symbol fonts, a byte is the number of a glyph and not a letter of a code page, so it is
    // kept as the character code.
    const text = isSymbolFont(font.name)
      ? Array.from(bytes, (byte) => String.fromCharCode(byte)).join("")
      : decodeCodePage(bytes, this.#codePage(font, state.isDouble));
    this.#story.text(text, state.look);
    this.#last = state;
  }

  /**
   * `isDouble` can overrule the font. If it is false, a font with code page 932 in a file with
   * 1250 is read as 1250; if the file's own page has double bytes too, 1252 is used. If it is
   * true, a font with 1252 gives way to the file's page.
   */
  #codePage({ codePage }: Font, isDouble?: boolean): number {
    const own = this.header.codePage;
    if (isDouble === false && isDoubleByte(codePage ?? own)) return isDoubleByte(own) ? 1252 : own;
    return (isDouble && codePage === 1252 ? undefined : codePage) ?? own;
  }

  #group(group: Group, state: State): void {
    const story = this.#story;
    const { name } = group;
    if (name === "pict") {
      const picture = pictureIn(group);
      if (picture && !state.look.deleted) story.add({ kind: "picture", picture });
    } else if (name === "field") {
      story.startField();
      // The instruction has to be walked between `startField` and `startResult`, and the rest of
      // the group after that. `fldinst` is filtered out there, or its text would appear twice.
      for (const instruction of findGroups(group, ["fldinst"]).slice(0, 1)) this.#walk(instruction, state);
      story.startResult();
      // The symbol is created from the field's instruction, and some programs repeat it as the result.
      if (!/^\s*SYMBOL/.test(plainText(groupsIn(group, "fldinst")[0], 1252)))
        this.#walk(
          { ...group, items: group.items.filter((item) => !isGroup(item) || item.name !== "fldinst") },
          state,
        );
      story.endField();
    } else if (name === "footnote" || name === "annotation") {
      const kind = name === "annotation" ? "comment" : wordIn(group, "ftnalt") ? "endnote" : name;
      // Notes start with plain formatting, so they don't inherit, for example, the raised small
      // type of their reference mark.
      story.add({ kind, blocks: this.#apart(group, this.plain(state)) });
    } else if (name === "listtext" || name === "pntext") {
      // Kept until the paragraph ends, where it takes precedence over a counted label.
      this.#label = [...paragraphsIn(this.#apart(group, state))].map(textOf).join("");
    } else if (name === "bkmkstart")
      story.add({ kind: "anchor", name: plainText(group, this.header.codePage).trim() });
    else if (/^(header|footer)[lrf]?$/.test(name))
      this.margins.push({ kind: "box", blocks: this.#apart(group, state) });
    else if (/^(shp|shpgrp|do|mmath)$/.test(name)) this.#drawing(group, state);
    else if (name === "upr") this.#walk(groupsIn(group, "ud")[0], state);
    else if (group.isOptional ? shown.test(name) : !unshown.test(name)) this.#walk(group, state);
  }

  /** Shows the pictures and texts of a drawing or formula. */
  #drawing(group: Group, state: State): void {
    // The search doesn't look inside a group it has found. `shprslt` and `nonshppict` are named
    // here just for that: neither branch below handles them, so the pictures in them are not
    // shown.
    for (const part of findGroups(group, ["pict", "shptxt", "dptxbxtext", "shprslt", "nonshppict"])) {
      if (part.name === "pict") this.#group(part, state);
      else if (part.name.includes("txt") || part.name === "dptxbxtext")
        this.#story.addBox(this.#apart(part, state));
    }
  }

  /** Handles control words that add text. */
  #act({ name, value = 0 }: Word, state: State): boolean {
    const story = this.#story;
    // Nested cells and rows are at least at depth 2, even without an `itap`; with `\itap3` they
    // are at 3. The plain words always mean the outer table.
    const depth = name.startsWith("nest") ? Math.max(2, state.paragraph.depth) : 1;
    if (name === "u") {
      // The number is often written as a signed 16-bit value: -3913 becomes 61623, or 0xf0b7.
      // Codes from 0xf000 on keep a symbol font, as they stand for its glyphs, while lower ones
      // are ordinary Unicode and lose it.
      const code = value & 0xffff;
      story.text(
        String.fromCharCode(code),
        code < 0xf000 && isSymbolFont(state.look.font ?? "") ? { ...state.look, font: "" } : state.look,
      );
      [this.#skipped, this.#last] = [state.standIns, state];
    } else if (signs.has(name))
      story.text(signs.get(name) ?? "", name === "tab" ? state.look : { ...state.look, font: undefined });
    else if (name === "line") story.add({ kind: "break" });
    else if (name === "par" || name === "sect") this.#endParagraph(state);
    else if (name === "cell" || name === "nestcell") {
      // The cell's last paragraph has no `par` of its own, so it is ended here, before the cell
      // closes.
      this.#endParagraph(state, depth);
      story.endCell(depth);
    } else if (name === "row" || name === "nestrow") story.endRow(this.#row, depth);
    else return false;
    return true;
  }

  #endParagraph({ paragraph }: State, depth = paragraph.depth): void {
    // A negative first line reduces the indent, a positive one is ignored: an indent of 720 gives
    // 360 with a first line of -360, but stays 720 with 360.
    const { align, heading, isRtl, indent = 0, firstLine = 0, listLevel = 0 } = paragraph;
    const list = this.header.lists.get(paragraph.list ?? -1);
    // Called even if the file's own label is used in the end. A label of blanks counts as missing.
    const counted = list && nextLabel(list, listLevel);
    const label = this.#label?.trim() || counted;
    this.#story.endParagraph(
      { align, heading, isRtl, indent: indent + Math.min(0, firstLine), listLevel, label },
      depth,
    );
    this.#label = undefined;
  }

  #changeRow({ name, value = 0 }: Word): boolean {
    // New objects, so the row already passed to `endRow` is not changed by the next definition.
    if (name === "trowd") [this.#row, this.#cell] = [{ cells: [] }, {}];
    else if (name === "rtlrow") this.#row.isRtl = true;
    else if (name === "clvmrg") this.#cell.joins = "above";
    else if (name === "clmrg") this.#cell.joins = "before";
    else if (name === "clcbpat") this.#cell.fill = this.header.colors[value];
    else if (name === "cellx") {
      // The properties of a cell come before its `cellx`, which completes it. They are then reset,
      // or the next cell would also be joined or filled.
      this.#row.cells.push({ ...this.#cell, edge: value });
      this.#cell = {};
    } else return false;
    return true;
  }

  #changed(state: State, word: Word): State {
    const { name, value = 0 } = word;
    if (name === "plain") return this.plain(state);
    if (name === "pard") return { ...state, paragraph: { depth: 0 } };
    if (/^(lo|hi|db)ch$/.test(name)) return { ...state, isDouble: name === "dbch" };
    if (name === "uc") return { ...state, standIns: Math.max(0, value) };
    if (name === "f") {
      const font = this.header.fonts.get(value);
      return { ...state, font, look: { ...state.look, font: font?.name } };
    }
    const look = this.#lookOf(word);
    if (look) return { ...state, look: { ...state.look, ...look } };
    const paragraph = this.#paragraphOf(word, state);
    return paragraph ? { ...state, paragraph: { ...state.paragraph, ...paragraph } } : state;
  }

  #lookOf({ name, value }: Word): Look | undefined {
    const key = switches.get(name);
    // A word without a number turns the property on: `\b` gives true, `\b0` false.
    if (key) return { [key]: value !== 0 };
    switch (name) {
      case "fs":
        return { size: value };
      case "cf":
        return { color: this.header.colors[value ?? 0] };
      case "highlight":
        return { highlight: value ? this.header.colors[value] : undefined };
      case "super":
      case "up":
        return { shift: value === 0 ? undefined : "sup" };
      case "sub":
      case "dn":
        return { shift: value === 0 ? undefined : "sub" };
      case "nosupersub":
        return { shift: undefined };
      default:
        // Covers the many kinds of underline with one test. `ulc` sets a colour and must not turn
        // the line on.
        return name.startsWith("ul") && name !== "ulc"
          ? { underline: value !== 0 && name !== "ulnone" }
          : undefined;
    }
  }

  #paragraphOf({ name, value = 0 }: Word, { paragraph }: State): Partial<State["paragraph"]> | undefined {
    switch (name) {
      case "ql":
      case "qj":
      case "qc":
      case "qr":
        return { align: name === "qc" ? "center" : name === "qr" ? "end" : undefined };
      case "rtlpar":
      case "ltrpar":
        return { isRtl: name === "rtlpar" };
      case "s":
        // A style that is no heading gives undefined, which still overwrites the heading of the
        // style before.
        return { heading: this.header.headings.get(value) };
      case "outlinelevel":
        return { heading: value < 9 ? value + 1 : 0 };
      case "li":
        return { indent: value };
      case "fi":
        return { firstLine: value };
      case "ls":
        return { list: value };
      case "ilvl":
        return { listLevel: value };
      case "intbl":
        // Only raises the depth, so an `itap` of 2 given earlier is kept.
        return { depth: Math.max(1, paragraph.depth) };
      case "itap":
        return { depth: value };
      default:
        return undefined;
    }
  }
}
