// What is selected on a page, in offsets of its text.

import { blockOf, type Span } from "../text/blocks";
import { isText, type SectionText, type UnitList } from "../text/sectionText";
import type { PageView } from "../view/pageView";

/** What is selected in one document. */
export interface SelectedPart extends Span {
  source: SectionText;
  text: string;
  /** The book's own words, if text rules show others. */
  words?: string;
}

export interface Selected extends SelectedPart {
  view: PageView;
  /** Set if the selection goes on over other pages. */
  ends?: Ends;
}

/** A place in the text of a page. */
export interface End {
  text: SectionText;
  offset: number;
}

/** The end where the selection began, and the one that moves. */
export interface Ends {
  anchor: End;
  focus: End;
}

/** The selected range, which may begin and end with white space. */
export function selectedSpan(view: PageView): Span | null {
  const chosen = view.document.getSelection();
  if (view.isEmpty || !chosen?.rangeCount || chosen.isCollapsed) return null;
  const { startContainer, startOffset, endContainer, endOffset } = chosen.getRangeAt(0);
  return {
    start: view.units.offsetOf(startContainer, startOffset),
    end: view.units.offsetOf(endContainer, endOffset),
  };
}

/** Selects the text between two offsets. The focus is the end that moves when the selection is extended. */
export function select(view: PageView, anchor: number, focus: number): void {
  const chosen = view.document.getSelection();
  const { startContainer, startOffset, endContainer, endOffset } = view.rangeOf(
    Math.min(anchor, focus),
    Math.max(anchor, focus),
  );
  if (anchor < focus) chosen?.setBaseAndExtent(startContainer, startOffset, endContainer, endOffset);
  else chosen?.setBaseAndExtent(endContainer, endOffset, startContainer, startOffset);
}

export function readSelection(view: PageView): Selected | null {
  const span = selectedSpan(view);
  if (!span) return null;
  const shown = ruledText(view, span);
  const part = partOf(view.text, span, shown ?? String(view.document.getSelection()));
  return (
    part && { ...part, view, ...(shown !== null && { words: view.text.text.slice(part.start, part.end) }) }
  );
}

/** Null for white space. */
export function partOf(source: SectionText, { start, end }: Span, shown: string): SelectedPart | null {
  const text = shown.replace(/[\u00ad\u200b]/g, "").trim();
  const own = source.text.slice(start, end);
  if (!text || !own.trim()) return null;
  return {
    source,
    text,
    start: start + own.length - own.trimStart().length,
    end: end - own.length + own.trimEnd().length,
  };
}

const ruled = ".pavrik-text-rule-replace,.pavrik-text-rule-delete";

/**
 * The text as the user's text rules show it. The browser would give the words that they hide. Null if there are none in
 * this part.
 */
function ruledText({ document, units }: PageView, span: Span): string | null {
  if (!document.querySelector(ruled)) return null;
  const { text, isRuled } = linesOf(units, span);
  return isRuled ? text : null;
}

/** The text of a range with a line for each block, and whether text rules have changed it. */
export function linesOf(list: UnitList, { start, end }: Span): { text: string; isRuled: boolean } {
  let text = "";
  let lastRule: HTMLElement | null | undefined;
  let isRuled = false;
  let block: Element | undefined;
  for (let i = list.indexAt(start); (list.starts[i] ?? end) < end; i++) {
    const [unit, at] = [list.units[i], list.starts[i] ?? end];
    if (!unit || !isText(unit)) continue;
    const own = blockOf(unit);
    if (text && (own !== block || list.breaks.has(i))) text += "\n";
    block = own;
    const rule = unit.parentElement?.closest<HTMLElement>(ruled);
    if (rule) isRuled = true;
    if (!rule) text += unit.data.slice(Math.max(0, start - at), end - at).replace(/\s+/g, " ");
    else if (rule !== lastRule) text += rule.dataset.pavrikReplacement ?? "";
    lastRule = rule;
  }
  return { text: text.replace(/ +/g, " "), isRuled };
}
