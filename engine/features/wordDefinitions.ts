// Shows the meanings of difficult words beside them. Once known, they apply to the whole book.

import type { Feature } from "../feature";
import type { WordDefinition } from "../protocol";
import type { Reader } from "../reader";
import type { Span } from "../text/blocks";
import { paragraphsIn, ReadText } from "../text/paragraphs";
import { WordFinder } from "../text/wordFinder";
import { addMarkGroups, removeMarks } from "../view/marks";
import type { PageView } from "../view/pageView";

/**
 * Words found so far, the finder built from them and the marks on each page live in this closure.
 * An answer from the app adds words and redraws the pages already laid out; a page laid out later
 * gets its marks through `decorate`.
 */
export function wordDefinitions(reader: Reader): Feature {
  const meanings = new Map<string, string>();
  let finder = new WordFinder([], true);
  // Keyed weakly by view, so a view that is dropped takes its list of marks with it.
  const drawn = new WeakMap<PageView, HTMLElement[]>();

  const draw = (view: PageView, part: Span) => {
    if (!meanings.size) return;
    const found = paragraphsIn(view.text, part).flatMap((span) =>
      wordsIn(new ReadText(view.text, span), finder),
    );
    const marks = addMarkGroups(view, found, (group, { word }) => {
      const last = group[group.length - 1];
      if (!last) return;
      last.className = "pavrik-word-def";
      last.dataset.meaning = meanings.get(word) ?? "";
    });
    drawn.set(view, [...(drawn.get(view) ?? []), ...marks]);
  };

  return {
    decorate: (view, part) => {
      // A part that spans the whole piece starts the list anew. A smaller part only adds its marks
      // to those already recorded.
      if (part.start === view.piece.start && part.end === view.piece.end) drawn.delete(view);
      draw(view, part);
    },
    operations: {
      handleWordDefinitionResult: (results, language, uiLanguage) => {
        const before = meanings.size;
        for (const { word, meanings: known } of readDefinitions(results)) {
          // The app's language comes first, then English, then whatever exists: with meanings in
          // `en` and `de`, a French interface shows the English one.
          const meaning = known[uiLanguage] ?? known.en ?? Object.values(known)[0];
          if (word && meaning) meanings.set(word.toLowerCase(), meaning);
        }
        // The size grows only with a new word, so an answer that repeats known words causes no
        // redraw.
        if (meanings.size === before) return;
        finder = new WordFinder(meanings.keys(), language === "en");
        reader.do(() =>
          reader.redraw(0, (view) => {
            // The old marks must go before `draw` runs, or the words would carry two sets.
            removeMarks(view, drawn.get(view) ?? []);
            drawn.delete(view);
            draw(view, view.piece);
          }),
        );
      },
    },
  };
}

/** Each word once a paragraph, since repeated meanings would only lengthen the text. */
function wordsIn(text: ReadText, finder: WordFinder): (Span & { word: string })[] {
  // `Set.add` returns the set, which is truthy, so the filter tests a word and records it in one
  // expression.
  const seen = new Set<string>();
  return finder
    .find(text.text)
    .filter(({ word }) => !seen.has(word) && seen.add(word))
    .map(({ word, start }) => ({ ...text.spanOf(start, start + word.length), word }));
}

function readDefinitions(results: unknown): WordDefinition[] {
  // Entries are checked one by one: a malformed one is dropped and the others still count.
  return Array.isArray(results) ? results.filter(isDefinition) : [];
}

function isDefinition(value: unknown): value is WordDefinition {
  if (typeof value !== "object" || value === null) return false;
  if (!("word" in value) || typeof value.word !== "string" || !("meanings" in value)) return false;
  const { meanings } = value;
  return (
    typeof meanings === "object" &&
    meanings !== null &&
    Object.values(meanings).every((meaning) => typeof meaning === "string")
  );
}
