// Corrects indented paragraphs. The app's style sheet indents all of them, which is wrong where a paragraph already
// begins with spaces, is centred, or contains only a picture.

import type { Feature } from "../feature";
import type { Reader } from "../reader";
import { blockOf, type Span } from "../text/blocks";
import { paragraphsOf } from "../text/paragraphs";
import { addMarks } from "../view/marks";
import type { PageView } from "../view/pageView";

export function indent(reader: Reader): Feature {
  if (reader.options.isIndent !== "yes") return {};
  return {
    decorate: (view, part) => {
      const { text } = view.text;
      const blanks: Span[] = [];
      for (const { start, end } of paragraphsOf(view.text)) {
        // The start alone decides, so a paragraph that crosses the border of two pieces is handled
        // in just one of them.
        if (start < part.start || start >= part.end) continue;
        const length = text.slice(start, Math.min(end, start + 40)).match(/^[\s\u3000]*/)?.[0].length ?? 0;
        // Ordinary spaces and line breaks usually collapse in HTML and don't indent. One wide or
        // non-breaking space is enough to mark the whole run: a line break and two ideographic
        // spaces give a span of length 3.
        if (/[\u3000\u00a0\u2000-\u200a]/.test(text.slice(start, start + length))) {
          blanks.push({ start, end: start + length });
        }
      }
      addMarks(view, blanks, (mark) => {
        mark.className = "pavrik-own-indent";
      });
      keepFlat(view);
    },
  };
}

function keepFlat(view: PageView): void {
  const flat = new Set<Element>();
  for (const picture of view.document.querySelectorAll("img,svg")) {
    const block = blockOf(picture);
    // A block with any text besides the picture keeps its indent.
    if (!block.textContent?.trim()) flat.add(block);
  }
  for (const block of view.document.querySelectorAll("p,div")) {
    if (/center|right|end/.test(getComputedStyle(block).textAlign)) flat.add(block);
  }
  // Classes are added only after all styles have been read, so that the browser needn't
  // recalculate them in between. Blocks from earlier pieces come up again, but adding the class
  // twice changes nothing.
  for (const block of flat) block.classList.add("pavrik-flat");
}
