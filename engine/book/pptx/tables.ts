// Tables. A cell's own formatting takes precedence over the table style for its row and column.

import { attribute, child, children, flag, type Maybe, numeric } from "../paged/xml";
import { type Cell, type Frame, pixelsOfEmu, type Table } from "../slides/slide";
import { colorIn } from "./colors";
import { inherited, type Setting } from "./deck";
import { fillIn, lineOf, themeFill, themeFormat } from "./looks";
import { anchors, flows, textOf, usualInsets } from "./text";

/**
 * The position in this list is used as a number below: `edges`, the letters "LTRB" and
 * `usualInsets` have the same order. Odd positions are the horizontal sides, top and bottom.
 */
const sides = ["left", "top", "right", "bottom"];

export function tableOf(table: Element, frame: Frame, setting: Setting): Table {
  const options = child(table, "tblPr");
  // A style written into the table itself takes precedence over one that is referred to by id.
  const style = child(options, "tableStyle") ?? styleOf(child(options, "tableStyleId")?.textContent, setting);
  const columns = children(child(table, "tblGrid")).map((column) => pixelsOfEmu(numeric(column, "w") ?? 0));
  const rows = children(table, "tr");
  const is = (name: string) => flag(options, name) ?? false;

  function cellOf(cell: Element, row: number, column: number): Cell {
    const [columnSpan = 1, rowSpan = 1] = [numeric(cell, "gridSpan"), numeric(cell, "rowSpan")];
    // Spans are included, so that a merged cell reaches the edge with its far side: in a table of
    // three columns, a cell at column 1 with a span of 2 gives 1 + 2 >= 3 and is at the right
    // edge.
    const edges = [
      column === 0,
      row === 0,
      column + columnSpan >= columns.length,
      row + rowSpan >= rows.length,
    ];
    const [isLeft, isTop, isRight, isBottom] = edges;
    // From the most specific part to the most general, as the first one with a value wins. Bands
    // are counted after the header: with `firstRow`, row 1 gives (1 + 1) % 2 + 1 = 1, "band1H",
    // and row 2 gives "band2H". Without a header, row 0 is already "band1H".
    const names = [
      is("firstRow") && isTop && "firstRow",
      is("lastRow") && isBottom && "lastRow",
      is("firstCol") && isLeft && "firstCol",
      is("lastCol") && isRight && "lastCol",
      is("bandRow") && !(is("firstRow") && isTop) && `band${((row + Number(is("firstRow"))) % 2) + 1}H`,
      is("bandCol") && `band${((column + Number(is("firstCol"))) % 2) + 1}V`,
      "wholeTbl",
    ];
    const parts = names.map((name) => (name ? child(style, name) : undefined));
    const own = child(cell, "tcPr");
    const letters = parts.map((part) => child(part, "tcTxStyle"));
    const look = {
      color: inherited(letters, (each) => colorIn(each, setting)),
      isBold: inherited(letters, (each) => flag(each, "b")),
      isItalic: inherited(letters, (each) => flag(each, "i")),
    };
    // A part of the style covers a strip of the table. Row parts have their outer borders at top
    // and bottom of each cell, column parts at left and right; other sides are inner borders
    // unless the cell is at the table's edge. For "firstRow", the bottom of a middle cell is
    // "bottom", but its left side is "insideV".
    const borders = sides.map((side, i) => {
      const styled = inherited(parts, (part) => {
        const isRow = /Row|H$/.test(part.localName);
        const isOuter = edges[i] || (part.localName !== "wholeTbl" && isRow === (i % 2 === 1));
        return child(part, "tcStyle", "tcBdr", isOuter ? side : i % 2 ? "insideH" : "insideV");
      });
      const named = child(styled, "lnRef");
      const lines = [child(own, `ln${"LTRB"[i]}`), child(styled, "ln")];
      return lineOf([...lines, themeFormat(named, "lnStyleLst", setting)], named, setting);
    });
    const fillOf = (holder: Maybe) =>
      fillIn(child(holder, "fill"), setting) ?? themeFill(child(holder, "fillRef"), setting);
    const styledFill = inherited(parts, (part) => fillOf(child(part, "tcStyle")));
    // Cells keep margins, anchor and direction in `tcPr`, so these replace what `textOf` found in
    // the body. The spread must therefore come first.
    const text = {
      ...textOf(
        { bodies: [child(cell, "txBody")], styles: [child(setting.master, "txStyles", "otherStyle")], look },
        setting,
      ),
      insets: usualInsets.map((usual, i) => pixelsOfEmu(numeric(own, `mar${"LTRB"[i]}`) ?? usual)),
      anchor: anchors[attribute(own, "anchor") ?? ""] ?? "top",
      flow: flows[attribute(own, "vert") ?? ""],
    };
    // A fill of "none" from the style counts as missing, so that the table's background is used.
    // On the cell itself, "none" is final.
    const fill =
      fillIn(own, setting) ??
      (styledFill?.kind === "none" ? undefined : styledFill) ??
      fillOf(child(style, "tblBg"));
    return { text, borders, fill, columnSpan, rowSpan };
  }

  // Cells covered by a merged neighbour are left out of the result, but `c` still counts them. The
  // cells after them thus keep their true column for edges and bands.
  return {
    frame,
    columns,
    isRtl: is("rtl"),
    rows: rows.map((row, r) => ({
      height: pixelsOfEmu(numeric(row, "h") ?? 0),
      cells: children(row, "tc").flatMap((cell, c) =>
        flag(cell, "hMerge") || flag(cell, "vMerge") ? [] : cellOf(cell, r, c),
      ),
    })),
  };
}

/** The default table style. Files written by other programs often refer to it without containing it. */
const usualStyle = "{5C22544A-7EE6-4342-B048-85BDC9FD1C3A}";

/**
 * A style in the file always wins. Only the usual one is built here when it is missing; any other
 * unknown id gives undefined, and the table is left without a style.
 */
function styleOf(id: string | null | undefined, { tableStyles }: Setting): Maybe {
  const held = children(tableStyles).find((style) => attribute(style, "styleId") === id);
  if (held || id !== usualStyle) return held;
  const color = (name: string, tint = 100) =>
    `<solidFill><schemeClr val="${name}"><tint val="${tint}%"/></schemeClr></solidFill>`;
  const lines = [...sides, "insideH", "insideV"].map(
    (side) => `<${side}><ln w="12700">${color("lt1")}</ln></${side}>`,
  );
  // The built parts have the same structure as styles from a file, so `cellOf` needs no special
  // case. Their order in the markup is irrelevant because it looks them up by name.
  const part = (name: string, tint: number, text = "") =>
    `<${name}>${text}<tcStyle><tcBdr>${lines.join("")}</tcBdr><fill>${color("accent1", tint)}</fill></tcStyle></${name}>`;
  const heads = ["firstRow", "lastRow", "firstCol", "lastCol"].map((name) =>
    part(name, 100, '<tcTxStyle b="on"><schemeClr val="lt1"/></tcTxStyle>'),
  );
  const markup = `<style>${part("wholeTbl", 20)}${part("band1H", 40)}${part("band1V", 40)}${heads.join("")}</style>`;
  return new DOMParser().parseFromString(markup, "application/xml").documentElement;
}
