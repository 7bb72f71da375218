// The engine's own style sheets: the page layout, and corrections to what the app's style sheet does to books.

import type { Direction } from "../text/direction";
import { initialLine, initialSize, leastLine, mostMargin } from "./bookCss";
import { formulaSheet } from "./formulas";
import { type Flow, type Geometry, leastMargin } from "./geometry";
import { overflowSheet } from "./overflow";
import { inkSheet } from "./readableText";

/** Space after a chapter in scroll mode, so that its last lines can be scrolled up from the edge. */
export const scrollTail = 60;

/** In these elements, lines always wrap, whatever the book says. */
export const textBlocks = "body,div,p,li,dd,dt,td,th,pre,blockquote,figcaption,h1,h2,h3,h4,h5,h6";

// A selector of higher specificity than any in the app's style sheet or in books.
const strong = "html:not(#a#b#c)";

/** The maximum line length in ems. Longer lines make it hard to find the next one. */
const longestLine = 30;

/** A block's margins must leave lines of at least this many ems, but may always take a small part of a narrow page. */
const shortestLine = 14;
const smallShare = 0.15;

/** Space between the text and the header and footer lines of the app. */
const breath = 8;

/** With an odd number of columns, the last spread is half empty. Without this element it could not be scrolled to. */
const lastHalf = `${strong}::after{content:"";display:block;break-before:column;height:1px;width:100%}`;

/**
 * The space on each side of a column that keeps its lines short. It does not depend on a positive page margin, which
 * would change nothing if it only took from this space. A negative one makes the lines longer, up to the whole column.
 */
function sideRoom(column: number, columns: number, margin: number, fontSize: number): number {
  const unchanged = column + (2 * margin) / columns;
  const room = Math.max(0, (unchanged - longestLine * fontSize) / 2);
  return Math.round(margin < 0 ? room * Math.max(0, 1 - margin / leastMargin) : room);
}

function pageSheet(geometry: Geometry, flow: Flow, fontSize = 18): string {
  const { width, height, gap, mode } = geometry;
  if (mode === "page") {
    // Otherwise browsers use a horizontal swipe to navigate back.
    return `${strong}{width:${width}px;height:${height}px;overflow:hidden !important;touch-action:pan-y}`;
  }
  const isVertical = flow === "vertical";
  const columns = mode === "double" && !isVertical ? 2 : 1;
  const room = mode === "scroll" ? height : height - 2 * breath;
  const column = isVertical ? room : (width - gap * (columns - 1)) / columns;
  const side = isVertical ? 0 : sideRoom(column, columns, geometry.margin, fontSize);
  const frame =
    mode === "scroll"
      ? `${strong}{overflow:auto !important;height:auto !important;scrollbar-width:none;overscroll-behavior-x:none}html::-webkit-scrollbar{display:none}
${strong} body{padding-block-end:${scrollTail}px !important}`
      : `${strong}{${isVertical ? "" : `height:${room}px !important;`}width:${width}px !important;padding:${breath}px 0 !important;
column-width:${column}px !important;column-gap:${isVertical ? gap + 2 * breath : gap}px !important;column-fill:auto !important;column-rule:none !important;
overflow:hidden !important}
${columns > 1 ? lastHalf : ""}`;
  const margin = Math.max(column * smallShare, column - shortestLine * fontSize);
  return `${frame}
${isVertical ? "" : `${strong}{${mostMargin}:${Math.round(margin)}px}`}
:where(ol){padding-inline-start:${Math.max(40, Math.round(2.4 * fontSize))}px}
${strong},${strong} body{direction:${flow === "rtl" ? "rtl" : "ltr"} !important}
${strong}{writing-mode:${isVertical ? "vertical-rl" : "horizontal-tb"} !important;
max-width:none !important;max-height:none !important;min-height:0 !important;border:0 !important;touch-action:${mode !== "scroll" ? "none" : isVertical ? "pan-x" : "pan-y"}}
${strong} body{padding-inline:${side}px !important;position:static !important;float:none !important;columns:auto !important;width:auto !important;height:auto !important;
min-width:0 !important;min-height:0 !important;max-width:none !important;max-height:none !important;overflow:visible !important;border:0 !important}
${strong} :is(img,svg){max-inline-size:min(100%,${column}px) !important;max-block-size:${mode === "scroll" ? "none" : `${isVertical ? width : room}px`} !important;
object-fit:contain;break-inside:avoid;box-sizing:border-box}
${strong} :is(div,p,section,article,aside,header,footer,main,nav,figure,blockquote,pre,ul,ol,dl,li,dd,table,h1,h2,h3,h4,h5,h6){max-inline-size:100% !important}
${strong} table{table-layout:auto !important;margin-inline:0 !important}
${strong} :is(td,th){overflow-wrap:break-word !important;word-break:normal !important}
${strong} :is(${textBlocks}){text-wrap-mode:wrap !important}
${strong}[data-pavrik-picture] :is(body,body *):not(svg *){margin:0 !important;padding:0 !important;border:0 !important;text-indent:0 !important;line-height:0 !important}
${strong}[data-pavrik-picture] :is(img,svg){display:block !important;width:100% !important;${mode === "scroll" ? "" : `height:${room}px !important`}}${overflowSheet(strong)}`;
}

/**
 * The app's style sheet sets the font size and line height of paragraphs and the like. Text in other elements inherits
 * them from the page, and drop caps keep their relative size.
 */
function chosenSheet(size: string | undefined, line: string | undefined): string {
  const page = `${strong},${strong} body`;
  const inText = `${strong} :is(a,span,bold,font,cite)`;
  const ofSize = `${page}{font-size:${size} !important;${leastLine}:1.35em}${inText}{font-size:var(${initialSize},inherit) !important}`;
  const ofLine = `${page}{line-height:${line} !important}${inText}{line-height:var(${initialLine},inherit) !important}`;
  const own = [initialSize, initialLine]
    .map((name) => `@property ${name}{syntax:"*";inherits:false}`)
    .join("");
  return own + (size ? ofSize : "") + (line ? ofLine : "");
}

/** Default styles, placed before the book's own sheets so that every book can override them. */
export const baseSheet = `
body{margin:0}
html{font-family:serif;font-size:18px;line-height:1.45;overflow-wrap:break-word;text-rendering:auto;font-kerning:normal}
a{color:inherit;text-decoration:underline;text-decoration-thickness:1px;text-underline-offset:0.15em}
h1,h2,h3,h4,h5,h6{line-height:1.25;text-wrap:balance}
blockquote{margin:1em 1.5em}
blockquote blockquote{margin-inline:0.5em}
blockquote blockquote blockquote blockquote{margin-inline:0}
figure{margin:1em 0;text-align:center}
figcaption{font-size:0.9em;margin-top:0.4em}
pre,code,kbd,samp{font-family:monospace;font-size:0.88em}
hr{border:0;border-top:1px solid currentColor;opacity:0.4;width:30%;margin:1.5em auto}
img,svg{vertical-align:middle}
img[width]{height:auto}
sup,sub{line-height:0}
h1,h2,h3,h4,h5,h6{break-after:avoid;break-inside:avoid;hyphens:none}
figure,tr,hr{break-inside:avoid}
p,li,dd,blockquote{orphans:2;widows:2}
ruby{ruby-align:space-around}
${formulaSheet}`;

/** The app colours only the most common elements, so captions, table cells and emphasised text would keep their own. */
const colorSheet = (color: string) =>
  `:where(body){color:${color} !important}:where(body :not(pavrik-mark,svg *)){color:inherit !important}`;

/** On a dark page, light boxes of the book would hide the light text. */
function darkSheet(): string {
  const boxes = `${strong} body :not(pavrik-mark,img,svg,svg *){background-color:transparent !important;background-image:none !important}`;
  // Transparent drawings are made for white paper.
  const drawings = `${strong}:not([data-pavrik-picture]) body :is(img,svg){background-color:#eee !important;color:#111 !important}`;
  return boxes + drawings;
}

/** The value that the app's style sheet sets for paragraphs with `!important`. */
function forcedOnText(appSheet: string, property: "color" | "font-size" | "line-height"): string | undefined {
  const declaration = `\\bp\\b[^{}]*\\{(?:[^}]*;\\s*)?${property}:\\s*([^;}]+) !important`;
  return appSheet.match(new RegExp(declaration))?.[1];
}

/**
 * The app's style sheet gives every span, link and list item the body font size. In headings, superscripts, ruby and
 * code, that would change the size of single words.
 */
const correctingSheet = `
${strong} :is(h1,h2,h3,h4,h5,h6,sup,sub,small,big,code,kbd,samp,rt,rp) :is(a,span,b,bold,font,cite){font-size:inherit !important}
${strong} :is(h1,h2,h3,h4,h5,h6) :is(a,span,b,bold,font,cite){line-height:inherit !important;text-indent:0 !important}
${strong} :is(sup,sub){line-height:0 !important;font-size:0.75em !important}
${strong} :is(a,span,b,bold,font,cite) :is(sup,sub) :is(a,span){font-size:inherit !important}
${strong} a[epub\\:type~="noteref"]{font-size:0.75em !important;line-height:0 !important;vertical-align:super;text-decoration:none !important}
${strong} sup a[epub\\:type~="noteref"]{font-size:inherit !important;vertical-align:baseline}
${strong} aside:is([epub\\:type~="footnote"],[epub\\:type~="note"],[epub\\:type~="endnote"],[epub\\:type~="rearnote"]){display:none !important}
${strong}[data-pavrik-notes] aside{display:block !important;font-size:inherit !important}
${strong} [data-pavrik-hanging]{padding-inline-start:var(--pavrik-hanging-room) !important;text-indent:calc(-1*var(--pavrik-hanging)) !important}
${strong} [data-pavrik-start]{break-before:auto !important}
${strong} [data-pavrik-start=empty]{break-after:auto !important}
${strong} table[data-pavrik-start],${strong} [data-pavrik-start=picture]{margin-block-start:0 !important;padding-block-start:0 !important}
${strong} [data-pavrik-flush]{margin-block-start:0 !important;padding-block-start:0 !important}
${strong} [data-pavrik-long]>*{padding-block:0 !important}
${strong} .hide{display:none !important}
${strong} :is(table,td,th,ul,ol,li,dl,dt,dd,figure,figcaption,pre),${strong} :is(td,th,li,dd,blockquote) p{text-indent:0 !important}
`;

export function engineSheet(geometry: Geometry, flow: Flow, isDark: boolean, appSheet: string): string {
  if (geometry.mode === "page") return pageSheet(geometry, flow);
  const size = forcedOnText(appSheet, "font-size");
  const chosen = chosenSheet(size, forcedOnText(appSheet, "line-height"));
  const page = pageSheet(geometry, flow, Number.parseFloat(size ?? "") || undefined);
  // In a fixed-layout book, the app sends no text styles for the chapters of flowing text.
  const color = forcedOnText(appSheet, "color") ?? (isDark ? "white" : undefined);
  const colors = (isDark ? darkSheet() : "") + (color ? colorSheet(color) : "");
  return page + chosen + correctingSheet + inkSheet(strong) + colors;
}

/** The order of the pages depends on the book, even if one chapter has the other writing direction. */
export function againstFlow(direction: Direction): string {
  return `body{unicode-bidi:plaintext}:where(body>:not([dir])){direction:${direction}}`;
}

/**
 * The app's style sheet removes the left margin and right padding of every block, which would leave verse, quotations
 * and lists off centre. In vertical text, its space between paragraphs belongs at their sides.
 */
export function fitAppSheet(css: string, flow: Flow): string {
  const fitted = css.replace(/(?:margin-left|margin-right|padding-right):\s*[01](?:px)?\s*!important;?/g, "");
  if (flow !== "vertical") return fitted;
  return fitted
    .replace(/writing-mode:\s*horizontal-tb\s*!important;?/g, "")
    .replace(/margin-top:/g, "margin-block-start:")
    .replace(/margin-bottom:/g, "margin-block-end:");
}
