// The header of an RTF file: fonts, colours, styles, lists and metadata.

import type { BookMetadata } from "../book";
import { codePageOfFont, decodeCodePage, languageOf } from "../office/codePages";
import { headingOfStyle, hexColor } from "../word/model";
import { formatOfCode, type List, type ListLevel, withPlaceholders } from "../word/numbering";
import { findGroups, type Group, groupsIn, type Item, isGroup, isText, wordIn } from "./groups";

export interface Font {
  name: string;
  codePage?: number;
}

export interface Header {
  codePage: number;
  defaultFont: number;
  fonts: Map<number, Font>;
  /**
   * An entry is undefined if the table gives no red part for it. It still takes a place, so that
   * the numbers after `cf` keep matching.
   */
  colors: (string | undefined)[];
  /** Heading levels by style number. */
  headings: Map<number, number>;
  lists: Map<number, List>;
  metadata: Partial<BookMetadata>;
}

export function headerOf(root: Group): Header {
  const table = (name: string) => findGroups(root, [name])[0];
  const language = languageOf(wordIn(root, "deflang")?.value ?? 0);
  const ofSystem = Object.entries({ mac: 10000, pc: 437, pca: 850 }).find(([name]) =>
    wordIn(root, name),
  )?.[1];
  // An `ansicpg` of 0 counts as missing, hence `||`. Then the words `mac`, `pc` and `pca` decide,
  // and the default language comes last.
  const codePage = wordIn(root, "ansicpg")?.value || (ofSystem ?? language.codePage);
  const fonts = fontsIn(findGroups(root, ["fonttbl"]), codePage);
  const headings = new Map<number, number>();
  for (const style of groupsIn(table("stylesheet"))) {
    const [number, level] = [wordIn(style, "s")?.value, wordIn(style, "outlinelevel")?.value];
    // What the style's text tells comes first. Otherwise, outline levels 0 to 8 become headings 1
    // to 9, and a level of 9 becomes 0, which is not stored.
    const heading =
      headingOfStyle(plainText(style, codePage).trim()) ?? (level !== undefined && level < 9 ? level + 1 : 0);
    if (number && heading) headings.set(number, heading);
  }
  return {
    codePage,
    defaultFont: wordIn(root, "deff")?.value ?? 0,
    fonts,
    colors: colorsIn(table("colortbl")),
    headings,
    lists: listsIn(table("listtable"), table("listoverridetable"), fonts, codePage),
    metadata: metadataIn(table("info"), codePage),
  };
}

/** The direct text of a group, without nested groups. */
export function plainText(group: Group | undefined, codePage: number): string {
  let [text, standIns, skipped] = ["", 1, 0];
  for (const item of group?.items ?? []) {
    if (isText(item)) {
      text += decodeCodePage(item.subarray(skipped), codePage);
      skipped = 0;
    } else if (isGroup(item)) text += item.isOptional ? "" : plainText(item, codePage);
    else if (item.name === "uc") standIns = item.value ?? 1;
    else if (item.name === "u") {
      text += String.fromCharCode(item.value ?? 0);
      skipped = standIns;
    }
  }
  return text;
}

function fontsIn(tables: Group[], codePage: number): Map<number, Font> {
  const fonts = new Map<number, Font>();
  // Each font has a group of its own, or all of them are in one group.
  const items = tables.flatMap((table) =>
    table.items.flatMap((item): Item[] => (isGroup(item) && !item.isOptional ? item.items : [item])),
  );
  // Takes any text before the first `f` word. This object is never put into the map.
  let font: Font = { name: "" };
  let charset: number | undefined;
  for (const item of items) {
    if (isGroup(item)) continue;
    if (isText(item)) {
      // A name can come in several pieces, so each is appended. Everything from the first
      // semicolon on is cut: "Arial;" becomes "Arial".
      font.name = (font.name + decodeCodePage(item, codePage)).replace(/;.*/, "").trim();
      font.codePage ??= codePageOfFont(font.name, charset);
    } else if (item.name === "fcharset") charset = item.value;
    else if (item.name === "cpg") font.codePage = item.value;
    else if (item.name === "f") {
      // The font is stored before its name is known and filled in by the items that follow. The
      // character set is reset, or a font without one would take over that of its predecessor.
      [font, charset] = [{ name: "" }, undefined];
      fonts.set(item.value ?? 0, font);
    }
  }
  return fonts;
}

function colorsIn(table: Group | undefined): Header["colors"] {
  const colors: Header["colors"] = [];
  let parts = new Map<string, number | undefined>();
  for (const item of table?.items ?? []) {
    if (isText(item)) {
      // A semicolon ends an entry, and one text can hold several. `\red255\green0\blue0;` adds a
      // colour, a lone ";" adds undefined.
      for (const _ of item.filter((byte) => byte === 59)) {
        colors.push(
          parts.has("red") ? hexColor(parts.get("red"), parts.get("green"), parts.get("blue")) : undefined,
        );
        parts = new Map();
      }
    } else if (!isGroup(item)) parts.set(item.name, item.value);
  }
  return colors;
}

function listsIn(
  kinds: Group | undefined,
  uses: Group | undefined,
  fonts: Map<number, Font>,
  codePage: number,
): Header["lists"] {
  const levelOf = (level: Group): ListLevel => {
    // For the characters 2, 0, "." and ";", the slice below keeps two after the first: the
    // placeholder 0 and the full stop. If the text is empty, its length is NaN and the slice is
    // empty too.
    const text = plainText(groupsIn(level, "leveltext")[0], codePage);
    return {
      start: wordIn(level, "levelstartat")?.value ?? 1,
      format: formatOfCode(wordIn(level, "levelnfc")?.value ?? 0),
      // The first character is the length.
      text: withPlaceholders(text.slice(1, 1 + text.charCodeAt(0))),
      font: fonts.get(wordIn(level, "f")?.value ?? -1)?.name,
    };
  };
  const byId = new Map(
    groupsIn(kinds, "list").map((list) => [
      wordIn(list, "listid")?.value,
      { levels: groupsIn(list, "listlevel").map(levelOf), counts: [] },
    ]),
  );
  const lists: Header["lists"] = new Map();
  for (const use of groupsIn(uses, "listoverride")) {
    const kind = byId.get(wordIn(use, "listid")?.value);
    // The copy is shallow: all uses of a list share its `levels` and `counts`, but each has its
    // own `restarts`. Uses of an unknown list are left out.
    if (kind) lists.set(wordIn(use, "ls")?.value ?? 0, { ...kind, restarts: new Map() });
  }
  return lists;
}

function metadataIn(info: Group | undefined, codePage: number): Partial<BookMetadata> {
  // If a text is given twice, the last one is in Unicode.
  const group = (name: string) => info && findGroups(info, [name]).at(-1);
  const text = (name: string) => plainText(group(name), codePage).trim();
  const date = (name: string) => {
    // 2009, 3 and 7 become "2009-03-07". If a part is missing or 0, there is no date.
    const parts = ["yr", "mo", "dy"].map((part) => wordIn(group(name), part)?.value);
    return parts.every(Boolean) ? parts.map((part) => String(part).padStart(2, "0")).join("-") : "";
  };
  return {
    title: text("title"),
    author: text("author"),
    description: text("doccomm"),
    subject: text("subject") || text("keywords"),
    published: date("creatim"),
    modified: date("revtim"),
  };
}
