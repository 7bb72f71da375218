// Corrections that no style sheet can make, because they depend on what stands on the page.

import { isPageNumber } from "../text/paragraphs";
import { isElement, isText, type Unit } from "../text/sectionText";
import { mostMargin } from "./bookCss";
import { containOverflow } from "./overflow";
import type { PageView } from "./pageView";
import { keepReadable } from "./readableText";
import { textBlocks } from "./sheet";

/** To be called when the text has its measures. */
export function fitToPage(view: PageView): void {
  fitPicture(view);
  wrapLines(view);
  keepReadable(view);
  fitHangingLines(view);
  containOverflow(view);
  fitLongRows(view);
}

/**
 * A heading that starts a new page needs none after mere page numbers of a printed edition, or after the empty end of what
 * the piece before held. Old web views keep a break that was taken away after the first layout.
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
  // Below a margin, a picture or a table's row as high as the page would leave that page blank.
  const isPicture = !isText(first);
  for (const element of before)
    element.setAttribute(
      "data-pavrik-start",
      !element.contains(first) ? "empty" : isPicture ? "picture" : "",
    );
}

/** A chapter that is one picture, a cover or a plate, gives it the whole page. */
function fitPicture({ document, units, geometry }: PageView): void {
  const isShown = (unit: Unit) => !isText(unit) || unit.data.trim();
  const only = units.units.find(isShown);
  const isPicture = only !== undefined && !isText(only) && only === units.units.findLast(isShown);
  const isLarge = isPicture && only.getBoundingClientRect().width > geometry.width * 0.4;
  document.documentElement.toggleAttribute("data-pavrik-picture", isLarge);
}

const wrapping: Record<string, string> = { nowrap: "normal", pre: "pre-wrap" };

/** Old web views can't be told by a sheet to wrap a text and leave its blanks as the book has them. */
function wrapLines({ document }: PageView): void {
  if (CSS.supports("text-wrap-mode", "wrap")) return;
  const found = [...document.querySelectorAll<HTMLElement>(textBlocks)].flatMap((block) => {
    const wanted = wrapping[getComputedStyle(block).whiteSpace];
    return wanted ? [{ block, wanted }] : [];
  });
  for (const { block, wanted } of found) block.style.setProperty("white-space", wanted, "important");
}

/**
 * Rows that are longer than what is left of a page begin on the next one. The room above and below the text of a row that
 * fills its page would go on to one more, which stays blank when the next row is as long.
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

/** Lines that hang into a margin narrower than they reach, as on a small page, would begin beyond the page's edge. */
function fitHangingLines(view: PageView): void {
  const { document } = view;
  for (const block of document.querySelectorAll(`[${hanging}]`)) block.removeAttribute(hanging);
  if (!view.mayHave(/text-indent\s*:\s*-/, '[style*="text-indent"]')) return;
  const most = Number.parseFloat(getComputedStyle(document.documentElement).getPropertyValue(mostMargin));
  const found = [...document.querySelectorAll<HTMLElement>(blocks)].flatMap((block) => {
    const { textIndent, paddingInlineStart } = getComputedStyle(block);
    const reach = -Number.parseFloat(textIndent);
    // Far beyond the edge, a book hides the words of a picture.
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

/** What the block and those around it leave free at the start of its lines, as far as that is wanted. */
function roomBefore(block: Element, wanted: number): number {
  let room = 0;
  for (let at: Element | null = block; at && room < wanted; at = at.parentElement) {
    if (/^(?:body|td|th|li)$/.test(at.localName)) break;
    const { marginInlineStart, paddingInlineStart } = getComputedStyle(at);
    room += Number.parseFloat(marginInlineStart) + Number.parseFloat(paddingInlineStart);
  }
  return Math.max(0, room);
}
