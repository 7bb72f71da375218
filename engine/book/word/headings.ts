// Finds the usual formatting of the text, and headings that are not marked by a style: many
// authors only make a line large or bold.

import { type Block, type Look, type Paragraph, paragraphsIn, textOf } from "./model";

/** The value of a property that applies to most characters. */
export function usual<Key extends keyof Look>(paragraphs: Iterable<Paragraph>, key: Key): Look[Key] {
  const letters = new Map<Look[Key], number>();
  for (const { inlines } of paragraphs) {
    for (const inline of inlines) {
      if (inline.kind !== "text") continue;
      letters.set(inline.look[key], (letters.get(inline.look[key]) ?? 0) + inline.text.trim().length);
    }
  }
  return [...letters].sort((a, b) => b[1] - a[1])[0]?.[0];
}

export function findHeadings(body: Block[]): void {
  const all = [...paragraphsIn(body)].filter((paragraph) => textOf(paragraph).trim());
  // Heading styles are also misused for whole passages because of their appearance.
  for (const paragraph of all) if (textOf(paragraph).length > 300) paragraph.heading = 0;
  if (all.filter(({ heading }) => heading).length > 1) return;
  const [size = 20, isBold] = [usual(all, "size"), usual(all, "bold")];
  const weights = new Map<Paragraph, number>();
  for (const block of body) {
    if (block.kind !== "paragraph" || block.heading) continue;
    const text = textOf(block).trim();
    if (text.length > 120 || !/\p{L}/u.test(text) || /[,;:]$/.test(text)) continue;
    const own = usual([block], "size") ?? size;
    const standsOut =
      !isBold &&
      usual([block], "bold") &&
      block.inlines.every((each) => each.kind !== "text" || each.look.bold || !each.text.trim());
    const isCentered = block.align === "center";
    if (
      own >= size * 1.25 ||
      (standsOut && own >= size && (own > size || isCentered || !/[.!?]$/.test(text)))
    )
      weights.set(block, own * 2 + Number(isCentered));
  }
  // If every other line is emphasised, none of them is a heading.
  if (weights.size > Math.max(1, all.length / 3)) return;
  const ranks = [...new Set(weights.values())].sort((a, b) => b - a);
  for (const [paragraph, weight] of weights) paragraph.heading = Math.min(4, ranks.indexOf(weight) + 2);
}
