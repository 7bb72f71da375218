// Applies the user's text rules: replaces, deletes or highlights words. The original text stays in the page but hidden,
// so that the positions of notes remain valid.

import {
  buildHighlightStyleForType,
  formatHighlightValue,
  getHighlightValue,
} from "../../src/kit/text/highlightUtil";
import { textRuleMatcher, textRuleReplacement } from "../../src/kit/text/textRules";
import type { Feature } from "../feature";
import type { TextRule } from "../protocol";
import type { Reader } from "../reader";
import { Draft, type Edit, type Highlight } from "../text/edits";
import { paragraphsIn, ReadText } from "../text/paragraphs";
import type { SectionText } from "../text/sectionText";
import { UserPatterns } from "../text/userPatterns";
import { addMarkGroups, addMarks } from "../view/marks";
import type { PageView } from "../view/pageView";

/**
 * The outcome of the rules for one piece, computed once in `prepare` and read by `decorate`.
 */
interface Changes {
  edits: Edit[];
  highlights: Highlight[];
}

/**
 * The work is split because matching is asynchronous and drawing is not: `prepare` searches a
 * piece and stores its changes, and `decorate` only looks them up, so a piece that is not yet
 * prepared is drawn without them.
 */
export function textRules(reader: Reader): Feature {
  const rules = reader.options.textRules ?? [];
  // Must stay ahead of `new UserPatterns()`, since the empty feature has no `close` to end it.
  if (!rules.length) return {};
  const patterns = new UserPatterns();
  /** By the start offset of the piece. */
  const known = new WeakMap<SectionText, Map<number, Changes>>();

  return {
    prepare: async (text, piece) => {
      const pieces = known.get(text) ?? new Map<number, Changes>();
      known.set(text, pieces);
      if (pieces.has(piece.start)) return;
      const drafts = paragraphsIn(text, piece).map((span) => new Draft(new ReadText(text, span)));
      // One rule at a time, because `apply` reads the text of the same drafts that the rule before
      // has written to.
      for (const rule of rules) await apply(rule, drafts, patterns);
      pieces.set(piece.start, {
        edits: drafts.flatMap((draft) => draft.edits),
        highlights: drafts.flatMap((draft) => draft.highlights),
      });
    },
    decorate: (view, part) => {
      const changes = known.get(view.text)?.get(part.start);
      if (changes) draw(view, changes);
    },
    close: () => patterns.close(),
  };
}

/**
 * Searches all paragraphs in one call; the matches at index i belong to `drafts[i]`. A rule
 * without a matcher changes nothing.
 */
async function apply(rule: TextRule, drafts: Draft[], patterns: UserPatterns): Promise<void> {
  const matcher = textRuleMatcher(rule);
  if (!matcher) return;
  const found = await patterns.find(
    matcher.source,
    drafts.map((draft) => draft.text),
  );
  for (const [i, matches] of found.entries()) {
    const draft = drafts[i];
    if (!draft || !matches.length) continue;
    // `to` is exclusive: a match "cat" at index 4 gives 4 to 7.
    const places = matches.map(({ index, groups }) => ({
      from: index,
      to: index + (groups[0] ?? "").length,
      groups,
    }));
    if (rule.type === "highlight") {
      const style = formatHighlightValue({
        styleType: rule.highlightStyle ?? "background",
        color: rule.highlightColor ?? "",
      });
      for (const { from, to } of places) draft.highlight(from, to, style);
    } else {
      // Passed in one call, since all places are offsets in the text as it was searched.
      draft.replace(
        places.map(({ groups, ...place }) => ({ ...place, text: textRuleReplacement(rule, groups) })),
      );
    }
  }
}

function draw(view: PageView, { edits, highlights }: Changes): void {
  const isVertical = view.flow === "vertical";
  const css = ({ style }: Highlight) => buildHighlightStyleForType(style, false, isVertical);
  addMarkGroups(view, edits, ([first, ...rest], edit) => {
    // Every mark starts as deleted. If there is a replacement, the first mark alone is changed to
    // carry it: of three marks, the other two keep the delete class. An empty text leaves all
    // three deleted.
    for (const mark of [first, ...rest]) mark.className = "pavrik-text-rule-delete";
    if (!edit.text) return;
    first.className = "pavrik-text-rule-replace";
    first.dataset.pavrikReplacement = edit.text;
    // The highlight must cover the whole edit, and the last such one in the list wins. For an edit
    // from 10 to 14, 8 to 20 counts, but 12 to 20 does not.
    const over = highlights.findLast(({ start, end }) => start <= edit.start && end >= edit.end);
    if (over) first.style.cssText = css(over);
  });
  // Applied one rule at a time, since the highlights of different rules may overlap.
  for (const highlight of highlights) {
    addMarks(view, [highlight], (mark) => {
      const isFilled = getHighlightValue(highlight.style).styleType === "background";
      mark.className = `pavrik-text-rule-highlight${isFilled ? " pavrik-filled" : ""}`;
      mark.style.cssText = css(highlight);
    });
  }
}
