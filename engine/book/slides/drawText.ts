// The text of a shape or cell. It is real HTML text, so line breaks depend on the device's fonts.

import { fromSymbolFont, isSymbolFont } from "../office/symbols";
import { cached } from "../paged/cached";
import { type Box, type Child, css, fontFamily, html, short } from "../paged/elements";
import { type Bullet, cssColor, type Paragraph, type Run, type Spacing, type TextBody } from "./slide";

/**
 * Turns a text body into nested HTML boxes. textBox lays an outer box over the shape and an inner
 * one within its insets, and paragraphsOf fills them with a paragraph element for each paragraph.
 * Runs become spans or links through runOf, and bulletOf makes the marks from the counts that
 * paragraphsOf keeps. The class names and the data-mark attribute written there are matched by the
 * rules of this style sheet, so both must change together.
 */
export const textSheet = `
.box{position:absolute;display:flex;flex-direction:column;box-sizing:border-box;pointer-events:none}
p{margin:0;white-space:pre-wrap;overflow-wrap:break-word;pointer-events:auto;text-rendering:geometricPrecision;tab-size:96px;-webkit-text-size-adjust:none}
.unwrapped p{white-space:pre}
.bullet{display:inline-block;text-indent:0;text-align:start;line-height:0;white-space:pre}
.bullet::before{content:attr(data-mark)}
.pale .pavrik-filled{color:#1d1d1d}
.pavrik-note{cursor:pointer}
.pavrik-note-icon{position:absolute;font-size:0.6em;cursor:pointer}
.pavrik-note-icon::before{content:"📋"}`;

/** The height of a single line in ems. */
const lineHeight = 1.2;
const anchors = { top: "flex-start", middle: "center", bottom: "flex-end" };
/**
 * Consulted only for unwrapped text. Left, justified or missing alignment isn't listed and falls
 * back to "flex-start" in textBox.
 */
const aligned: Record<string, string> = { center: "center", right: "flex-end" };

/** `turn` and `origin` describe the rotation of the box on the slide. */
export function textBox(body: TextBody, box: Box, turn: number, origin: string): Child {
  // White space alone draws nothing, so such a body gets no box.
  if (!body.paragraphs.some(hasText)) return undefined;
  const [left = 0, top = 0, right = 0, bottom = 0] = body.insets;
  // Upward text is downward vertical text turned by half a circle: "up" with a rotation of 90
  // gives 270. This turns the inner box only, and adds to the outer box's turn.
  const ownTurn = (body.rotation ?? 0) + (body.flow === "up" ? 180 : 0);
  // Takes precedence over the first paragraph's alignment. The block as a whole is centred, while
  // its lines keep their own alignment.
  const wrapped = body.isCentred ? "center" : undefined;
  // Insets can exceed the box: 15 on both sides of a width of 20 would leave -10, which is raised
  // to 0.
  const inner = css({
    left,
    top,
    width: Math.max(0, box.width - left - right),
    height: Math.max(0, box.height - top - bottom),
    "justify-content": anchors[body.anchor],
    "align-items":
      wrapped ?? (body.isUnwrapped && (aligned[body.paragraphs[0]?.align ?? ""] ?? "flex-start")),
    "writing-mode": body.flow && "vertical-rl",
    "text-orientation": body.flow && body.flow !== "upright" && "sideways",
    transform: ownTurn ? `rotate(${short(ownTurn)}deg)` : undefined,
  });
  const { x, y, width, height } = box;
  const outer = css({
    left: x,
    top: y,
    width,
    height,
    transform: turn ? `rotate(${short(turn)}deg)` : undefined,
    "transform-origin": origin,
  });
  // With column-fill:auto the first column is filled before the next one starts, which needs a
  // definite height.
  const columns = (body.columns ?? 1) > 1 && `columns:${body.columns};column-fill:auto;height:100%`;
  return html("div", { class: "box", style: outer }, [
    html("div", { class: body.isUnwrapped ? "box unwrapped" : "box", style: inner }, [
      html("div", { style: columns }, paragraphsOf(body)),
    ]),
  ]);
}

/**
 * Trimming also removes line breaks, so a paragraph of nothing but "\n" counts as empty.
 */
const hasText = ({ runs }: Paragraph) => runs.some(({ text }) => text.trim());

export function paragraphsOf({ paragraphs }: TextBody): Child[] {
  /** By level. */
  const counts: { mark: string; count: number }[] = [];
  // Paragraphs must be visited in order, since the numbering carries over from one to the next in
  // `counts`.
  return paragraphs.flatMap((paragraph, index) => {
    const { runs, bullet, level = 0, margin = 0, indent = 0, lineSpacing } = paragraph;
    const [first] = runs;
    // The largest run is the basis for the space before and after. Without runs this would be
    // -Infinity, so the rule of at least one run matters here.
    const size = Math.max(...runs.map((run) => run.size));
    // For a size of 20, 1.5 lines are 1.5 × 1.2 × 20 = 36 pixels. A fixed length is passed on
    // unchanged.
    const length = (spacing: Spacing | undefined, of = size) =>
      spacing && ("lines" in spacing ? spacing.lines * lineHeight * of : spacing.length);
    const content = runs.map((run) => runOf(run, length(lineSpacing ?? { lines: 1 }, run.size)));
    if (hasText(paragraph)) {
      const before = counts[level];
      // Counting goes on while the mark at this level stays the same; `startAt` is read only when
      // a list begins. A paragraph with text but no bullet stores an empty mark, so the next list
      // starts afresh. Empty paragraphs don't get here and interrupt nothing.
      const count = before && before.mark === bullet?.mark ? before.count + 1 : (bullet?.startAt ?? 1);
      // Forgets this level and the deeper ones. After items 1 and 2 with sub-items, the next outer
      // item is 3, and sub-items below it start again.
      counts.length = level;
      counts[level] = { mark: bullet?.mark ?? "", count };
      // A hanging indent of -24 leaves 24 pixels for the bullet, so the text after it lines up
      // with the following lines.
      if (bullet && first) content.unshift(bulletOf(bullet, count, first, -indent));
    }
    // An empty paragraph, or a line break at the very end, would not produce a line of its own.
    // The extra break goes into the last run to get that run's height.
    if (/^$|\n$/.test(runs.map((run) => run.text).join(""))) content.at(-1)?.append(html("br"));
    // The padding is at least as large as a hanging indent, so the first line can't start left of
    // the box: a margin of 10 with an indent of -24 gives 24. Space before the first and after the
    // last paragraph is dropped.
    const style = css({
      "text-align": paragraph.align,
      "padding-inline-start": Math.max(margin, -indent),
      "text-indent": indent,
      "padding-block-start": index > 0 && length(paragraph.before),
      "padding-block-end": index < paragraphs.length - 1 && length(paragraph.after),
      // The line height depends only on the runs.
      "line-height": "0",
      "font-size": Math.min(...runs.map((run) => run.size)),
    });
    return [html("p", { style, dir: paragraph.isRtl && "rtl" }, content), "\n"];
  });
}

function runOf(run: Run, height: number | undefined): Element {
  const { size, raise, href, font } = run;
  const text = fromSymbolFont(run.text, font);
  // Light text on a light highlight would be unreadable.
  const [red, green, blue] = run.color;
  // Weighted brightness on a scale to 255: yellow gives 229.5 and is pale, pure red gives 76.5 and
  // is not.
  const isPale = 0.3 * red + 0.6 * green + 0.1 * blue > 140;
  // A single East Asian character keeps the whole run at full size, as the narrowing is measured
  // with Latin letters.
  const narrowing = /[\u2e80-\ud7ff]/.test(text) ? 1 : narrowingOf(font);
  // Raised text of size 30 is drawn at 19.8 with no line height, so it doesn't push lines apart.
  // The shift is a fraction of the full size, not of the reduced one.
  const style = css({
    "font-family": familyOf(font),
    "font-size": size * narrowing * (raise ? 0.66 : 1),
    "line-height": raise ? "0" : height,
    "font-weight": run.isBold && "bold",
    "font-style": run.isItalic && "italic",
    "text-decoration": [(run.isUnderlined || href) && "underline", run.isStruck && "line-through"]
      .filter(Boolean)
      .join(" "),
    "text-transform": run.caps === "all" && "uppercase",
    "font-variant": run.caps === "small" && "small-caps",
    "vertical-align": raise ? raise * size : undefined,
    "letter-spacing": run.spacing || undefined,
    color: cssColor(run.color),
    background: run.highlight && cssColor(run.highlight),
  });
  // The double negation matches control characters other than tab and line break.
  return html(href ? "a" : "span", { style, href, class: isPale && "pale" }, [
    text.replace(/[^\P{Cc}\t\n]/gu, " "),
  ]);
}

/** Generated content, which search and speech ignore. */
function bulletOf(
  { mark, startAt, font = "", color, scale = 1 }: Bullet,
  count: number,
  first: Run,
  room: number,
): Element {
  // Only numbered lists have a `startAt`. Numbers take the font and weight of the first run, signs
  // the bullet's own font.
  const isSign = startAt === undefined;
  // The room is a minimum that includes the padding, so a wide number pushes the text along
  // instead of overlapping it. A sign at scale 0.6 beside text of size 20 is raised by 0.25 × 20 ×
  // 0.4 = 2 pixels.
  const style = css({
    "min-width": Math.max(0, room),
    "padding-inline-end": 0.2 * first.size,
    "box-sizing": "border-box",
    "font-family": familyOf(isSign ? font : first.font),
    "font-size": first.size * scale,
    // Small bullets are raised to the middle of the lower-case letters.
    "vertical-align": isSign && scale < 1 && 0.25 * first.size * (1 - scale),
    "font-weight": !isSign && first.isBold && "bold",
    color: cssColor(color ?? first.color),
  });
  // Old files refer to symbol fonts that no longer exist, in which case the character itself is meaningless.
  const sign = /sorts|dingbat|marlett/i.test(font) ? "▪" : fromSymbolFont(mark, font);
  return html("span", { class: "bullet", style, "data-mark": isSign ? sign : numbered(mark, count) });
}

/**
 * Must stay in descending order, with pairs such as "cm" in their place, since numbered takes the
 * largest value that still fits.
 */
const romans = Object.entries({
  m: 1000,
  cm: 900,
  d: 500,
  cd: 400,
  c: 100,
  xc: 90,
  l: 50,
  xl: 40,
  x: 10,
  ix: 9,
  v: 5,
  iv: 4,
  i: 1,
});

/**
 * The scheme's start selects the digits and its end the punctuation: "romanUcPeriod" with 14 takes
 * x, then iv, and gives "XIV.". Schemes with another start keep decimal digits.
 */
function numbered(scheme: string, count: number): string {
  let number = String(count);
  if (scheme.startsWith("alpha") && count > 0) number = String.fromCharCode(97 + ((count - 1) % 26));
  // The circled numbers 1 to 20 are consecutive in Unicode, from U+2460. They return early,
  // without punctuation; higher counts stay plain digits.
  if (scheme.startsWith("circle") && count <= 20) return String.fromCharCode(0x245f + count);
  if (scheme.startsWith("roman") && count < 4000) {
    let rest = count;
    number = "";
    for (const [sign, value] of romans) for (; rest >= value; rest -= value) number += sign;
  }
  if (scheme.includes("Uc")) number = number.toUpperCase();
  if (scheme.endsWith("ParenBoth")) return `(${number})`;
  return number + (scheme.endsWith("ParenR") ? ")" : scheme.endsWith("Period") ? "." : "");
}

function familyOf(font: string): string {
  const isSerif =
    /times|georgia|garamond|cambria|book(man| antiqua)|palatino|constantia|schoolbook|baskerville|rockwell|明|宋/i.test(
      font,
    );
  const kind = /courier|consol|mono\b|typewriter/i.test(font)
    ? '"Courier New",monospace'
    : isSerif
      ? '"Times New Roman",serif'
      : "Arial,sans-serif";
  return font && !isSymbolFont(font) ? `${fontFamily(font)},${kind}` : kind;
}

/** The widths of common slide fonts relative to their replacements. */
const narrowFonts: [RegExp, number][] = [
  [/narrow|condensed|impact/i, 0.82],
  [/^(calibri|tw cen|gill sans|corbel|candara)/i, 0.91],
  [/^(garamond|franklin|aptos|perpetua)/i, 0.95],
];

/** A wider replacement font would make the text overflow its box, so its size is reduced. */
const narrowingOf = cached((font: string): number => {
  // The first match wins, so a condensed Franklin gets 0.82 rather than 0.95.
  const share = narrowFonts.find(([names]) => names.test(font))?.[1];
  const ruler = share && document.createElement("canvas").getContext("2d");
  if (!ruler) return 1;
  const [own, fallback] = [`${fontFamily(font)},monospace`, "monospace"].map((family) => {
    ruler.font = `20px ${family}`;
    return ruler.measureText("Willing").width;
  });
  // Equal widths mean that the browser fell back to monospace because the device lacks the font.
  // Only then is the text reduced.
  return own === fallback ? share : 1;
});
