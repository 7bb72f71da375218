// The invisible text layer of a painted page: real text over the painted one, to be
// selected, searched, marked and read aloud.

import { type Box, css, html } from "./elements";

/** A word or a part of a line, with its place on the page. */
export interface PlacedText {
  text: string;
  /** Maps the left end of the baseline to the page. */
  matrix: Pick<DOMMatrix, "a" | "b" | "c" | "d" | "e" | "f">;
  size: number;
  width: number;
  isRtl?: boolean;
  /** A generic family, such as "serif". */
  family?: string;
}

export interface TextRun extends PlacedText {
  matrix: DOMMatrix;
  /** What precedes the run, if the file specifies it; otherwise decided by the distance from the previous run. */
  after?: Gap;
}

export type Gap = "nothing" | "blank" | "line" | "paragraph";

export interface PageLink extends Box {
  href: string;
}

/** All text has this font size and is scaled by its transform: browsers enforce a minimum font size. */
const fontSize = 20;
/** Distance of the baseline from the top of the line box, in ems. */
export const ascent = 0.88;
/** Ligatures and Arabic presentation forms, which are replaced by normal letters for the search. */
const joinedForms = /[\ufb00-\ufdff\ufe70-\ufefc]/g;

/**
 * For a pointer outside the page, browsers look only among blocks in the normal flow for the text to select up to. With
 * one in each half of the page, a selection extends to the start or the end of the text.
 */
export const textLayerSheet = `
body::before,body::after{content:"";display:block;height:40vh}
.text{position:absolute;inset:0;font:${fontSize}px/1.1 sans-serif;font-kerning:none;font-variant-ligatures:none;-webkit-text-size-adjust:none}
.text p{margin:0}
.text p>span{position:absolute;left:0;top:0;white-space:pre;transform-origin:0 0}`;

export function textLayer(runs: TextRun[], links: PageLink[]): Element[] {
  const layer = html("div", { class: "text" });
  let paragraph = html("p");
  let last: { run: TextRun; text: Text } | undefined;
  for (const run of runs) {
    const letters = run.text
      .replace(/[\p{Cc}\ufffe\uffff]/gu, " ")
      .replace(joinedForms, (form) => form.normalize("NFKC"));
    if (!letters.trim()) {
      if (last && letters && !last.text.data.endsWith(" ")) last.text.appendData(" ");
      continue;
    }
    const gap = last ? (run.after ?? gapBetween(last.run, run)) : "paragraph";
    if (last) last.text.data = endedFor(gap, last.text.data, letters);
    if (gap === "paragraph") paragraph = layer.appendChild(html("p"));
    const text = layer.ownerDocument.createTextNode(letters);
    paragraph.append(textSpan({ ...run, text: letters }, text));
    last = { run, text };
  }
  return [layer, ...links.map(linkArea)];
}

/** An element that covers the painted text. `content` may end with a space that is not part of the text's width. */
export function textSpan(
  { text, matrix, size, width, isRtl, family = "sans-serif" }: PlacedText,
  content: string | Text,
): Element {
  const ownWidth = measure(text, family);
  const [across, down, up] = [width / (ownWidth || fontSize), size / fontSize, -ascent * size];
  const { a, b, c, d, e, f } = matrix;
  // Written out, since a page may have thousands of these.
  const scales = [a * across, b * across, c * down, d * down].map((scale) => scale.toFixed(4)).join();
  const span = html("span", {}, [content]);
  let style = `transform:matrix(${scales},${(e + c * up).toFixed(2)},${(f + d * up).toFixed(2)})`;
  if (family !== "sans-serif") style += `;font-family:${family}`;
  if (isRtl) {
    span.setAttribute("dir", "rtl");
    // The text starts at the right edge of this width, so that a space at its end does not move it.
    style += `;width:${ownWidth}px`;
  }
  span.setAttribute("style", style);
  return span;
}

export function linkArea({ href, x, y, width, height }: PageLink): Element {
  return html("a", { href, style: css({ position: "absolute", left: x, top: y, width, height }) });
}

/** The bounding box of a box that may be rotated. */
export function boxOnPage({ x, y, width, height }: Box, matrix: DOMMatrix): Box {
  const corners = [x, x + width].flatMap((across) =>
    [y, y + height].map((down) => matrix.transformPoint({ x: across, y: down })),
  );
  const [xs, ys] = [corners.map((corner) => corner.x), corners.map((corner) => corner.y)];
  const [left, top] = [Math.min(...xs), Math.min(...ys)];
  return { x: left, y: top, width: Math.max(...xs) - left, height: Math.max(...ys) - top };
}

function gapBetween(before: TextRun, run: TextRun): Gap {
  const start = run.matrix.transformPoint({ x: run.isRtl ? run.width : 0 });
  const { x, y } = before.matrix.inverse().transformPoint(start);
  const down = y / before.size;
  const distance = Math.max(x - before.width, -x - (run.isRtl ? 0 : before.size)) / before.size;
  // Superscripts and subscripts belong to the previous run's line, but a run that
  // starts further left begins a new line.
  const goesBack = !run.isRtl && x < before.width - before.size;
  if (Math.abs(down) < (goesBack ? 0.3 : 0.6))
    return distance > 4 ? "paragraph" : distance > 0.17 ? "blank" : "nothing";
  const growth = heightOf(run) / heightOf(before);
  // Chinese text has more space between its lines.
  const widest = withoutBlanks.test(run.text) ? 2.2 : 1.7;
  return down > 0 && down < widest && growth > 0.85 && growth < 1.18 ? "line" : "paragraph";
}

const heightOf = ({ size, matrix }: TextRun) => size * Math.hypot(matrix.c, matrix.d);

const withoutBlanks = /[\u2e80-\u9fff\uff00-\uffef]/;

/**
 * Appends to a run's text what joins it to the next one. A word hyphenated at the end of a line remains a single word.
 */
function endedFor(gap: Gap, text: string, next: string): string {
  if (gap === "nothing") return text;
  if (gap === "line" && /\p{Ll}[-\u00ad¬]\s*$/u.test(text) && /^\p{Ll}/u.test(next))
    return text.replace(/.\s*$/, "\u00ad");
  const isJoined =
    gap !== "paragraph" && withoutBlanks.test(text.slice(-1)) && withoutBlanks.test(next[0] ?? "");
  return isJoined || /\s$/.test(text) || /^\s/.test(next) ? text : `${text} `;
}

const ruler = document.createElement("canvas").getContext("2d");
let rulerFamily = "";

/** The text's width in pixels, as the layer sets it. */
function measure(text: string, family: string): number {
  if (!ruler) return 0;
  if (family !== rulerFamily) {
    ruler.font = `${fontSize}px ${family}`;
    ruler.fontKerning = "none";
    rulerFamily = family;
  }
  return ruler.measureText(text).width;
}
