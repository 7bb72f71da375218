// The engine's own style sheets: the page frame, and corrections of what the app's sheet does to books.

import type { Flow, Geometry } from "./geometry";

/** Blank end of a chapter in scroll mode, so that its last lines can be read in comfort. */
export const scrollTail = 60;

// Outranks any selector that the app's sheet or a book uses.
const strong = "html:not(#a#b#c)";

function pageSheet(geometry: Geometry, flow: Flow): string {
  const { width, height, gap, mode } = geometry;
  if (mode === "page") return `${strong}{width:${width}px;height:${height}px;overflow:hidden !important}`;
  const isVertical = flow === "vertical";
  const columns = mode === "double" && !isVertical ? 2 : 1;
  const column = isVertical ? height : (width - gap * (columns - 1)) / columns;
  const frame =
    mode === "scroll"
      ? `${strong}{overflow:auto !important;height:auto !important;scrollbar-width:none}html::-webkit-scrollbar{display:none}
${strong} body{padding-block-end:${scrollTail}px !important}`
      : `${strong}{${isVertical ? `width:${width}px` : `height:${height}px`} !important;
column-width:${column}px !important;column-gap:${gap}px !important;column-fill:auto !important;column-rule:none !important;
overflow:hidden !important}
${strong}[data-pavrik-odd]::after{content:"";display:block;break-before:column;height:1px;width:100%}`;
  return `${frame}
${strong}{direction:${flow === "rtl" ? "rtl" : "ltr"};writing-mode:${isVertical ? "vertical-rl" : "horizontal-tb"} !important;
max-width:none !important;max-height:none !important;min-height:0 !important;border:0 !important;touch-action:${mode === "scroll" ? "auto" : "none"}}
${strong} body{position:static !important;float:none !important;columns:auto !important;width:auto !important;height:auto !important;
min-width:0 !important;min-height:0 !important;max-width:none !important;max-height:none !important;overflow:visible !important;border:0 !important}
${strong} :is(img,svg,video,canvas){max-width:${isVertical ? `${width}px` : `min(100%,${column}px)`} !important;max-height:${mode === "scroll" ? "none" : `${height}px`} !important;
object-fit:contain;break-inside:avoid;box-sizing:border-box}
${strong} img:not([style*="height"]){height:auto}`;
}

/**
 * The app's sheet gives every span, link and list item the body text's size. Inside headings, raised
 * letters, readings and code that makes parts of a word another size than the rest.
 */
const correctingSheet = `
${strong} :is(h1,h2,h3,h4,h5,h6,sup,sub,small,big,code,kbd,samp,rt,rp) :is(a,span,b,bold,font,cite){font-size:inherit !important}
${strong} :is(h1,h2,h3,h4,h5,h6) :is(a,span,b,bold,font,cite){line-height:inherit !important;text-indent:0 !important}
${strong} :is(sup,sub){line-height:0 !important;font-size:0.75em !important}
${strong} :is(a,span,b,bold,font,cite) :is(sup,sub) :is(a,span){font-size:inherit !important}
${strong} aside:is([epub\\:type~="footnote"],[epub\\:type~="note"],[epub\\:type~="endnote"],[epub\\:type~="rearnote"]){display:none !important}
${strong}[data-pavrik-notes] aside{display:block !important;font-size:inherit !important}
${strong} .hide{display:none !important}
${strong} :is(td,th,li,dd,blockquote) p{text-indent:0 !important}
h1,h2,h3,h4,h5,h6{break-after:avoid;break-inside:avoid;hyphens:none}
figure,tr{break-inside:avoid}
p,li,dd,blockquote{orphans:2;widows:2}
hr{break-inside:avoid}
`;

export function engineSheet(geometry: Geometry, flow: Flow): string {
  return pageSheet(geometry, flow) + (geometry.mode === "page" ? "" : correctingSheet);
}

/** The app's sheet with the book's own direction of writing put back, where that is to hold. */
export function fitAppSheet(css: string, flow: Flow): string {
  return flow === "vertical" ? css.replace(/writing-mode:\s*horizontal-tb\s*!important;?/g, "") : css;
}
