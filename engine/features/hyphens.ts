// Sets the language of the text, which browsers need for glyph variants and hyphenation. For languages that the browser
// can't hyphenate, soft hyphens are inserted.

import type { Feature } from "../feature";
import type { Reader } from "../reader";
import { divisions, type Hyphenate, hyphenatorFor } from "../text/hyphenation";
import { paragraphsIn, ReadText } from "../text/paragraphs";
import { wordsOf } from "../text/words";
import { insertMarks } from "../view/marks";

export function hyphens(reader: Reader): Feature {
  const { language } = reader.book.metadata;
  let loading: Promise<Hyphenate | null> | undefined;
  let hyphenate: Hyphenate | null = null;

  return {
    prepare: async () => {
      if (!/hyphens:\s*auto/.test(reader.appSheet)) return;
      // Without patterns for the language, words are not hyphenated.
      loading ??= hyphenatorFor(language).catch(() => null);
      hyphenate = await loading;
    },
    decorate: (view, part) => {
      const root = view.document.documentElement;
      if (!root.lang) root.lang = language;
      if (!hyphenate) return;
      const offsets: number[] = [];
      for (const span of paragraphsIn(view.text, part)) {
        const text = new ReadText(view.text, span);
        for (const { start, end } of wordsOf(text.text)) {
          for (const place of divisions(text.text.slice(start, end), hyphenate)) {
            offsets.push(text.spanOf(start + place, start + place + 1).start);
          }
        }
      }
      insertMarks(view, offsets, "pavrik-hyphen");
    },
  };
}
