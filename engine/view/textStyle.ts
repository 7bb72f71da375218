// The style that most of a chapter's text has.

import type { TextStyle } from "../protocol";
import { isText } from "../text/sectionText";
import { textBlocks } from "./sheet";

/** This many blocks are enough to tell the text from what stands between it. */
const sample = 60;

/** Undefined if the chapter has no text. */
export function textStyleOf(document: Document): TextStyle | undefined {
  const paragraphs = document.querySelectorAll("p");
  const blocks = paragraphs.length ? paragraphs : document.querySelectorAll(textBlocks);
  const styles = [...blocks]
    .filter(({ childNodes }) => [...childNodes].some((node) => isText(node) && node.data.trim()))
    .slice(0, sample)
    .map((block) => getComputedStyle(block));
  if (styles.length === 0) return undefined;
  const usual = (read: (style: CSSStyleDeclaration) => string) =>
    mostCommon(styles.map((style) => Number.parseFloat(read(style)) || 0));
  return {
    fontSize: usual((style) => style.fontSize),
    letterSpacing: usual((style) => style.letterSpacing),
    paraSpacing: Math.max(
      usual((style) => style.marginBlockStart),
      usual((style) => style.marginBlockEnd),
    ),
  };
}

function mostCommon(values: number[]): number {
  const counts = new Map<number, number>();
  for (const value of values) counts.set(value, (counts.get(value) ?? 0) + 1);
  const [first = 0] = [...counts].sort(([, a], [, b]) => b - a)[0] ?? [];
  return first;
}
