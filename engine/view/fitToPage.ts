// Corrections that no style sheet can make, because they depend on what stands on the page.

import { isPageNumber } from "../text/paragraphs";
import { isText } from "../text/sectionText";
import type { PageView } from "./pageView";
import { textBlocks } from "./sheet";

/** To be called when the text has its measures. */
export function fitToPage(view: PageView): void {
  fitPicture(view);
  wrapLines(view);
  if (view.flow === "vertical") return;
  fitHangingLines(view);
  fitFormulas(view);
}

/**
 * A heading that starts a new page needs none after mere page numbers of a printed edition. Old web views
 * keep a break that was taken away after the first layout.
 */
export function fitStart({ document, units: { units }, piece }: PageView): void {
  const first = units.findIndex((unit) => !isText(unit) || (unit.data.trim() && !isPageNumber(unit)));
  const isAfterNumber = units.slice(0, first).some((unit) => isText(unit) && unit.data.trim());
  if (piece.start > 0 || !isAfterNumber) return;
  for (let at = units[first]?.parentElement; at && at !== document.body; at = at.parentElement) {
    at.style.setProperty("break-before", "auto", "important");
  }
}

/** A chapter that is one picture, a cover or a plate, gives it the whole page. */
function fitPicture({ document, units, geometry }: PageView): void {
  const pictures = units.units.filter((unit) => !isText(unit) || unit.data.trim());
  const [only] = pictures;
  const isPicture = pictures.length === 1 && only !== undefined && !isText(only);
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

const hanging = "data-pavrik-hanging";
const blocks = "p,div,blockquote";

/** The app's sheet takes the margin from lines that hang into it: they would begin beyond the page's edge. */
function fitHangingLines({ document }: PageView): void {
  for (const block of document.querySelectorAll(`[${hanging}]`)) block.removeAttribute(hanging);
  const sheets = [...document.querySelectorAll("style")].map((style) => style.textContent);
  const isPossible = sheets.some((css) => /text-indent:\s*-/.test(css ?? ""));
  if (!isPossible && !document.querySelector('[style*="text-indent"]')) return;
  const found = [...document.querySelectorAll<HTMLElement>(blocks)].flatMap((block) => {
    const { textIndent, marginInlineStart } = getComputedStyle(block);
    const room = -Number.parseFloat(textIndent) - Number.parseFloat(marginInlineStart);
    return room > 1 && !block.querySelector(blocks) ? [{ block, room }] : [];
  });
  for (const { block, room } of found) {
    block.style.setProperty("--pavrik-hanging", `${room}px`);
    block.setAttribute(hanging, "");
  }
}

/** Formulas do not wrap: those wider than their column get smaller letters. */
function fitFormulas({ document }: PageView): void {
  // Browsers that can't set formulas show their letters in a row, which has no style of its own.
  const formulas = [...document.querySelectorAll<HTMLElement>("math")].filter(
    (formula) => "style" in formula,
  );
  for (const formula of formulas) formula.style.fontSize = "";
  const shares = formulas.map((formula) => {
    const room = formula.parentElement?.closest("p,div,li,td,section,body,dd,figure")?.clientWidth ?? 0;
    return room / formula.getBoundingClientRect().width;
  });
  for (const [i, share] of shares.entries()) {
    const formula = formulas[i];
    if (formula && share > 0 && share < 1) formula.style.fontSize = `${Math.floor(share * 98)}%`;
  }
}
