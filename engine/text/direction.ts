// Detects the writing direction of a text whose markup does not give one. The letters decide, since many
// books name a wrong language or none.

import type { UnitList } from "./sectionText";

export type Direction = "ltr" | "rtl";

const fromRight = /[\u05d0-\u05f2\u0620-\u064a\u066e-\u06d3\u0710-\u08c9\ufb1d-\ufdfb\ufe70-\ufefc]/g;
const fromLeft = /[A-Za-z\u00c0-\u052f\u0900-\u1fff\u3040-\ud7af]/g;
const sampleLength = 1000;

/** Undefined for a text without letters. Names and terms in Latin letters are common in right-to-left text. */
function directionOfLetters(text: string): Direction | undefined {
  const right = text.match(fromRight)?.length ?? 0;
  if (!right) return text.search(fromLeft) < 0 ? undefined : "ltr";
  return 2 * right >= (text.match(fromLeft)?.length ?? 0) ? "rtl" : "ltr";
}

export function directionOfText(text: UnitList): Direction | undefined {
  const middle = Math.max(sampleLength, text.length >> 1);
  return directionOfLetters(text.slice(0, sampleLength) + text.slice(middle, middle + sampleLength));
}

export function isLanguageFromRight(language: string): boolean {
  return /^(ar|he|iw|fa|ur|yi|ps|sd|ug|dv|ckb)\b/i.test(language);
}

/** Sets the direction of paragraphs in another script than their chapter. */
export function markParagraphs(tree: DocumentFragment, usual: Direction): void {
  if (usual === "ltr" && (tree.textContent ?? "").search(fromRight) < 0) return;
  for (const block of tree.querySelectorAll("p,h1,h2,h3,h4,h5,h6,pre")) {
    const own = directionOfLetters(block.textContent ?? "") ?? usual;
    if (own !== usual && !block.closest("[dir],[style*=direction]")) block.setAttribute("dir", own);
  }
}
