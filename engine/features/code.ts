// Syntax highlighting of program code, in the programming language that the user has chosen.

import type { Feature } from "../feature";
import { loadPart } from "../parts/load";
import type { Reader } from "../reader";
import { addMarks } from "../view/marks";

/**
 * The keys must be those of `kinds` in `colourSheet`. The cast there would hide a missing one, and
 * the rule would contain "undefined" as its colour.
 */
const light = {
  keyword: "#a0279b",
  string: "#3d7a32",
  number: "#8f5902",
  comment: "#7a7f87",
  name: "#2b5fc4",
};
const dark = {
  keyword: "#d59bf0",
  string: "#a5d68c",
  number: "#e5b567",
  comment: "#9aa2ad",
  name: "#8db8ff",
};

/** Longer texts are probably data and not code. */
const longest = 50_000;

export function code(reader: Reader): Feature {
  const { codeHighlight: language, isDarkMode } = reader.options;
  if (!language) return {};
  // Stays undefined until `prepare` has met a text with a `pre` element; until then `decorate`
  // finds nothing to mark.
  let tokens: Awaited<ReturnType<typeof loadPart<"code">>>["tokens"] | undefined;
  return {
    attach: (view) => {
      // A constructed sheet can only be adopted by the document whose own window made it, hence
      // the frame's constructor and not the global one.
      const sheet = new (view.window as Window & typeof globalThis).CSSStyleSheet();
      sheet.replaceSync(colourSheet(isDarkMode === "yes" ? dark : light));
      view.document.adoptedStyleSheets = [...view.document.adoptedStyleSheets, sheet];
    },
    prepare: async (text) => {
      if (text.document.querySelector("pre")) tokens ??= (await loadPart("code")).tokens;
    },
    decorate: (view, part) => {
      const spans = [...view.document.querySelectorAll("pre")].flatMap((block) => {
        const start = view.units.offsetOf(block, 0);
        const end = view.units.offsetOf(block, block.childNodes.length);
        // The query finds all blocks in the frame, also those of pieces decorated earlier. Only
        // blocks that lie wholly in the new part go on: for a part from 1000 to 3000, one at 200
        // to 900 is skipped, and so is one at 2900 to 3100.
        if (!tokens || start < part.start || end > part.end || end - start > longest) return [];
        const found = tokens(view.text.slice(start, end), language);
        // Tokens count from the start of their block: in a block at 1200, a token from 4 to 9
        // becomes the span from 1204 to 1209.
        return found.map((token) => ({
          start: start + token.start,
          end: start + token.end,
          kind: token.kind,
        }));
      });
      addMarks(view, spans, (mark, { kind }) => {
        mark.className = kind;
      });
    },
  };
}

function colourSheet(colours: typeof light): string {
  const kinds = {
    keyword: "keyword selector-tag built_in type literal tag section doctag meta",
    string: "string regexp addition attribute template-tag selector-attr selector-pseudo symbol bullet link",
    number: "number variable template-variable params",
    comment: "comment quote deletion",
    name: "title name attr selector-id selector-class",
  };
  return Object.entries(kinds)
    .map(([kind, names]) => {
      // Each kind becomes one rule, with its names joined by commas:
      // `.hljs-comment,.hljs-quote,.hljs-deletion{color:#7a7f87}` in light mode.
      const selector = names.split(" ").map((name) => `.hljs-${name}`);
      return `${selector.join()}{color:${colours[kind as keyof typeof light]}}`;
    })
    .join("");
}
