// Corrections to the layout that depend on measurements and so cannot be made by a style sheet.

import { isPageNumber } from "../text/paragraphs";
import { isElement, isText, type Unit } from "../text/sectionText";
import { mostMargin } from "./bookCss";
import { containOverflow } from "./overflow";
import type { PageView } from "./pageView";
import { keepReadable } from "./readableText";
import { textBlocks } from "./sheet";

/** To be called after the text has been laid out. */
export function fitToPage(view: PageView): void {
  fitPicture(view);
  fitLargePictures(view);
  wrapLines(view);
  keepReadable(view);
  fitHangingLines(view);
  containOverflow(view);
  fitLongRows(view);
}

/**
 * Removes the page break before a heading where only page numbers of the printed edition, or nothing at all, precede
 * it. This must happen before the first layout: old web views keep a break that is removed later.
 */
export function fitStart({ document, units: { units } }: PageView): void {
  const first = units.find((unit) => !isText(unit) || (unit.data.trim() && !isPageNumber(unit)));
  if (!first) return;
  const walker = document.createTreeWalker(document.body, NodeFilter.SHOW_ELEMENT);
  walker.currentNode = first;
  const before = isText(first) ? [] : [first];
  for (let at = walker.previousNode(); at && at !== document.body; at = walker.previousNode()) {
    if (isElement(at)) before.push(at);
  }
  // Below a margin, a picture or a table row as tall as the page would move to the next page and leave this one blank.
  const isPicture = !isText(first);
  for (const element of before)
    element.setAttribute(
      "data-pavrik-start",
      !element.contains(first) ? "empty" : isPicture ? "picture" : "",
    );
}

/**
 * Many covers are drawings that may be stretched to the whole page, whatever its shape. Only lines and ornaments of a
 * fixed height are meant to be.
 */
export function keepShapes({ document }: PageView): void {
  for (const drawing of document.querySelectorAll('svg[viewBox][preserveAspectRatio="none"]')) {
    const isOrnament =
      /\d(?:px)?$/.test(drawing.getAttribute("height") ?? "") && !drawing.querySelector("image");
    if (!isOrnament) drawing.removeAttribute("preserveAspectRatio");
  }
}

/** If a chapter is a single picture, such as a cover, the picture gets the whole page. */
function fitPicture({ document, units, geometry }: PageView): void {
  const isShown = (unit: Unit) => !isText(unit) || unit.data.trim();
  const only = units.units.find(isShown);
  const isPicture = only !== undefined && !isText(only) && only === units.units.findLast(isShown);
  const isLarge = isPicture && only.getBoundingClientRect().width > geometry.width * 0.4;
  document.documentElement.toggleAttribute("data-pavrik-picture", isLarge);
}

/**
 * Removes the margins before pictures as large as the page. After a page break, which keeps them, the picture would not
 * fit any more, move on, and leave a blank page.
 */
function fitLargePictures({ document, geometry, flow, isScrolled }: PageView): void {
  if (isScrolled) return;
  const isLarge = (picture: Element) => {
    const { width, height } = picture.getBoundingClientRect();
    return flow === "vertical" ? width > geometry.width * 0.9 : height > geometry.height * 0.9;
  };
  for (const picture of [...document.querySelectorAll("img,svg")].filter(isLarge)) {
    for (let at: Element | null = picture; at && at !== document.body; at = at.parentElement) {
      at.setAttribute("data-pavrik-flush", "");
      if (at.previousElementSibling || at.previousSibling?.textContent?.trim()) break;
    }
  }
}

const wrapping: Record<string, string> = { nowrap: "normal", pre: "pre-wrap" };

/** Old web views lack `text-wrap-mode`, so wrapping can only be changed together with the handling of white space. */
function wrapLines({ document }: PageView): void {
  if (CSS.supports("text-wrap-mode", "wrap")) return;
  const found = [...document.querySelectorAll<HTMLElement>(textBlocks)].flatMap((block) => {
    const wanted = wrapping[getComputedStyle(block).whiteSpace];
    return wanted ? [{ block, wanted }] : [];
  });
  for (const { block, wanted } of found) block.style.setProperty("white-space", wanted, "important");
}

/**
 * A table row that does not fit on the rest of the page begins on the next one. If a row fills its page, the padding
 * above and below its text is dropped: it would run on to another page, which stays blank if the next row is as tall.
 */
function fitLongRows({ document, geometry, flow, isScrolled }: PageView): void {
  if (isScrolled) return;
  const isVertical = flow === "vertical";
  const most = (isVertical ? geometry.width : geometry.height) * 0.8;
  const isLong = (row: Element) => {
    let length = 0;
    for (const { width, height } of row.getClientRects()) length += isVertical ? width : height;
    return length > most;
  };
  const rows = [...document.querySelectorAll("tr")].map((row) => ({ row, isLong: isLong(row) }));
  for (const { row, isLong } of rows) row.toggleAttribute("data-pavrik-long", isLong);
}

const hanging = "data-pavrik-hanging";
const blocks = "p,div,blockquote,h1,h2,h3,h4,h5,h6";

/**
 * Reduces a hanging indent that is larger than the margin beside it, so that the line does not begin outside the page.
 */
function fitHangingLines(view: PageView): void {
  const { document } = view;
  for (const block of document.querySelectorAll(`[${hanging}]`)) block.removeAttribute(hanging);
  if (!view.mayHave(/text-indent\s*:\s*-/, '[style*="text-indent"]')) return;
  const most = Number.parseFloat(getComputedStyle(document.documentElement).getPropertyValue(mostMargin));
  const found = [...document.querySelectorAll<HTMLElement>(blocks)].flatMap((block) => {
    const { textIndent, paddingInlineStart } = getComputedStyle(block);
    const reach = -Number.parseFloat(textIndent);
    // With an indent this large, a book hides text that a picture replaces.
    if (!(reach > 1 && reach < 900) || block.querySelector(blocks)) return [];
    const room = roomBefore(block, reach);
    const hang = Math.min(reach, Math.max(room, most || reach));
    const padding = Number.parseFloat(paddingInlineStart) + hang - room;
    return reach - room > 1 ? [{ block, hang, padding }] : [];
  });
  for (const { block, hang, padding } of found) {
    block.style.setProperty("--pavrik-hanging", `${hang}px`);
    block.style.setProperty("--pavrik-hanging-room", `${padding}px`);
    block.setAttribute(hanging, "");
  }
}

/** The free space at the start of the block's lines, in pixels, up to `wanted`. */
function roomBefore(block: Element, wanted: number): number {
  let room = 0;
  for (let at: Element | null = block; at && room < wanted; at = at.parentElement) {
    if (/^(?:body|td|th|li)$/.test(at.localName)) break;
    const { marginInlineStart, paddingInlineStart } = getComputedStyle(at);
    room += Number.parseFloat(marginInlineStart) + Number.parseFloat(paddingInlineStart);
  }
  return Math.max(0, room);
}
