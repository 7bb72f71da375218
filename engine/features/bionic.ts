// Bionic reading: the first half of each word is set in bold, as an anchor for the eye.

import type { Feature } from "../feature";
import type { Reader } from "../reader";
import type { Span } from "../text/blocks";
import { paragraphsIn, ReadText } from "../text/paragraphs";
import { wordsOf } from "../text/words";
import { addMarks } from "../view/marks";

export function bionic(reader: Reader): Feature {
  if (reader.options.isBionic !== "yes") return {};
  return {
    decorate: (view, part) => {
      const halves: Span[] = [];
      for (const span of paragraphsIn(view.text, part)) {
        const text = new ReadText(view.text, span);
        for (const { start, end, isDense } of wordsOf(text.text)) {
          // In scripts without spaces most words have one or two characters, so rounding
          // up would make nearly everything bold.
          const half = isDense ? Math.floor((end - start) / 2) : Math.ceil((end - start) / 2);
          if (half) halves.push(text.spanOf(start, start + half));
        }
      }
      addMarks(view, halves, (mark) => {
        mark.className = "pavrik-bionic";
      });
    },
  };
}
