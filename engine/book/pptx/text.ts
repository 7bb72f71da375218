// Text. Every property is looked up along the chain from the run to the presentation's defaults.

import { attribute, child, children, flag, type Maybe, numeric } from "../paged/xml";
import {
  type Bullet,
  type Color,
  type Paragraph,
  pixelsOfEmu,
  pixelsOfPoints,
  type Run,
  type Spacing,
  type TextBody,
} from "../slides/slide";
import { colorIn, share, themeColor } from "./colors";
import { inherited, type Setting } from "./deck";
import { degrees, fillIn, mainColor } from "./looks";

/**
 * Both lists go from the nearest source to the farthest. Entries may be undefined, which keeps the
 * positions intact: the first body must be that of the text itself, since the paragraphs are read
 * from it alone.
 */
export interface TextSources {
  /** The text's own body, followed by those of the placeholders from which it inherits. */
  bodies: Maybe[];
  /** The styles of the master or presentation by level. */
  styles: Maybe[];
  /** From the style of the shape or table. Takes precedence over everything that the text inherits. */
  look?: { color?: Color; font?: string; isBold?: boolean; isItalic?: boolean };
}

const alignments: Record<string, string> = {
  l: "left",
  ctr: "center",
  r: "right",
  just: "justify",
  dist: "justify",
};
export const anchors: Record<string, TextBody["anchor"]> = { ctr: "middle", b: "bottom" };
export const flows: Record<string, TextBody["flow"]> = {
  vert: "down",
  vert270: "up",
  eaVert: "upright",
  wordArtVert: "upright",
  mongolianVert: "upright",
};
/**
 * In EMU, in the order left, top, right, bottom: a tenth of an inch at the sides, half of that
 * above and below. Table cells use the same values.
 */
export const usualInsets = [91_440, 45_720, 91_440, 45_720];

/**
 * Properties of the box are inherited one by one, so a body that sets only its anchor still gets
 * its insets from the layout. The paragraphs and the shrinking come from the first body only.
 */
export function textOf(sources: TextSources, setting: Setting): TextBody {
  const boxes = sources.bodies.map((body) => child(body, "bodyPr"));
  const value = (name: string) => inherited(boxes, (box) => attribute(box, name));
  const shrinking = child(boxes[0], "normAutofit");
  return {
    paragraphs: children(sources.bodies[0], "p").map((element) =>
      paragraphOf(element, sources, shrinking, setting),
    ),
    insets: ["lIns", "tIns", "rIns", "bIns"].map((name, i) =>
      pixelsOfEmu(Number(value(name) ?? usualInsets[i])),
    ),
    anchor: anchors[value("anchor") ?? ""] ?? "top",
    isCentred: value("anchorCtr") === "1",
    isUnwrapped: value("wrap") === "none",
    flow: flows[value("vert") ?? ""],
    rotation: degrees(Number(value("rot") ?? 0)),
    columns: Number(value("numCol") ?? 1),
  };
}

function paragraphOf(
  element: Element,
  { bodies, styles, look }: TextSources,
  shrinking: Maybe,
  setting: Setting,
): Paragraph {
  const own = child(element, "pPr");
  // Levels count from 0 in the paragraph, but from 1 in the names of the styles: `lvl` 1 reads
  // "lvl2pPr". Values above 8 are treated as 8, the last level, "lvl9pPr".
  const level = Math.max(0, Math.min(8, Math.floor(numeric(own, "lvl") ?? 0)));
  const lists = [...bodies.map((body) => child(body, "lstStyle")), ...styles];
  const levels = lists.map((list) => child(list, `lvl${level + 1}pPr`));
  const sources = [own, ...levels];
  // `near` is the list style in the text's own body. It is kept apart from the inherited ones
  // because `look` ranks between them.
  const [near, ...far] = levels.map((each) => child(each, "defRPr"));
  const value = (name: string) => inherited(sources, (source) => attribute(source, name));
  const spacing = (name: string) => inherited(sources, (source) => spacingIn(child(source, name)));

  const runOf = (text: string, format: Maybe): Run => {
    // The order is run, own list style, `look`, inherited styles. A bold table header thus
    // overrides the master, but not a run with `b="0"`. A `false` in `look` also ends the search,
    // since `??` skips only missing values.
    const find = <T>(ask: (source: Element) => T | undefined, styled?: T) =>
      inherited([format, near], ask) ?? styled ?? inherited(far, ask);
    const word = (name: string) => find((source) => attribute(source, name));
    const href = setting.hrefOf(child(format, "hlinkClick"));
    // Text has one color, so a fill is reduced to its main color. If it has none, the color of the
    // letters' outline is used.
    const fill = (source: Element) => {
      const found = fillIn(source, setting);
      return found && (mainColor(found) ?? mainColor(fillIn(child(source, "ln"), setting)));
    };
    // Characters in this private range only make sense in a symbol font. A single one is enough
    // for the whole run to use the `sym` font, ahead of the `latin` one.
    const symbols =
      /[\uf020-\uf0ff]/.test(text) && find((source) => attribute(child(source, "sym"), "typeface"));
    const font = symbols || find((source) => attribute(child(source, "latin"), "typeface"), look?.font);
    // Sizes are in hundredths of a point: 1800 is 18 points, and a font scale of 90% makes it
    // 16.2. Links ignore the color of their run and take the theme's link color.
    return {
      text,
      size: pixelsOfPoints(Number(word("sz") ?? 1800) / 100) * (share(shrinking, "fontScale") ?? 1),
      color: (href ? undefined : find(fill, look?.color)) ?? themeColor(href ? "hlink" : "tx1", setting),
      font: fontOf(font ?? "+mn-lt", setting),
      isBold: find((source) => flag(source, "b"), look?.isBold),
      isItalic: find((source) => flag(source, "i"), look?.isItalic),
      isUnderlined: (word("u") ?? "none") !== "none",
      isStruck: (word("strike") ?? "noStrike") !== "noStrike",
      caps: word("cap"),
      raise: find((source) => share(source, "baseline")),
      spacing: pixelsOfPoints(Number(word("spc") ?? 0) / 100),
      highlight: colorIn(child(format, "highlight"), setting),
      href,
    };
  };
  // The text saved in a slide number field is ignored in favour of the current number, as a field
  // on the master is shown on many slides.
  const runs = children(element).flatMap((part) => {
    if (!/^(r|fld|br)$/.test(part.localName)) return [];
    const isNumber = attribute(part, "type") === "slidenum";
    const text =
      part.localName === "br" ? "\n" : isNumber ? String(setting.number) : child(part, "t")?.textContent;
    return runOf(text ?? "", child(part, "rPr"));
  });
  // The reduction is subtracted, not multiplied: single spacing with a reduction of 20% gives 1 -
  // 0.2 = 0.8 lines. Fixed lengths stay as they are. A paragraph without runs gets an empty one
  // with the format of its end mark, so its size isn't lost.
  const lineSpacing = spacing("lnSpc") ?? { lines: 1 };
  return {
    runs: runs.length ? runs : [runOf("", child(element, "endParaRPr"))],
    level,
    align: alignments[value("algn") ?? ""],
    isRtl: value("rtl") === "1",
    margin: pixelsOfEmu(Number(value("marL") ?? 0)),
    indent: pixelsOfEmu(Number(value("indent") ?? 0)),
    lineSpacing:
      "lines" in lineSpacing
        ? { lines: lineSpacing.lines - (share(shrinking, "lnSpcReduction") ?? 0) }
        : lineSpacing,
    before: spacing("spcBef"),
    after: spacing("spcAft"),
    bullet: bulletOf(sources, setting),
  };
}

/**
 * Undefined if neither form is present, so that the search goes on to the next source. An explicit
 * 0 is a value and ends it. Points are in hundredths: 600 is 6 points.
 */
function spacingIn(element: Maybe): Spacing | undefined {
  const lines = share(child(element, "spcPct"), "val");
  const points = numeric(child(element, "spcPts"), "val");
  return lines !== undefined
    ? { lines }
    : points !== undefined
      ? { length: pixelsOfPoints(points / 100) }
      : undefined;
}

/**
 * Kind, font, color and size are searched separately, so a paragraph that changes only the
 * character keeps the color of its level. A `buNone` that is nearer than an inherited bullet
 * removes it. For numbering, `mark` holds the name of the scheme; picture bullets become "•".
 */
function bulletOf(sources: Maybe[], setting: Setting): Bullet | undefined {
  const nearest = (names: RegExp) =>
    inherited(sources, (source) => children(source).find(({ localName }) => names.test(localName)));
  const kind = nearest(/^bu(None|Char|AutoNum|Blip)$/);
  if (!kind || kind.localName === "buNone") return undefined;
  return {
    mark: attribute(kind, "char") ?? attribute(kind, "type") ?? "•",
    startAt: kind.localName === "buAutoNum" ? (numeric(kind, "startAt") ?? 1) : undefined,
    font: kind.localName === "buChar" ? fontOf(attribute(nearest(/^buFont/), "typeface") ?? "", setting) : "",
    color: colorIn(nearest(/^buClr/), setting),
    scale: share(nearest(/^buSz(Pct|Tx)/), "val"),
  };
}

/** "+mj-lt" and "+mn-lt" are the theme's fonts for headings and body text. */
function fontOf(name: string, { theme }: Setting): string {
  // Names without "+" are returned unchanged, also the empty one that `bulletOf` passes for a
  // missing font. Every other "+" name that isn't "+mj" gives the font for body text.
  if (!name.startsWith("+")) return name;
  return (
    attribute(
      child(theme, "fontScheme", name.startsWith("+mj") ? "majorFont" : "minorFont", "latin"),
      "typeface",
    ) ?? ""
  );
}
