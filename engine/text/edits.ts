// A draft of a text that rules change one after the other. It records which part of the original each change replaces,
// so that the result can be drawn over the original.

import type { Span } from "./blocks";
import type { ReadText } from "./paragraphs";

/** A range of the original text that is displayed as another text, or hidden. */
export interface Edit extends Span {
  text: string;
}

export interface Highlight extends Span {
  style: string;
}

export interface Replacement {
  /** The replaced range [from, to) of the draft. An empty range is an insertion. */
  from: number;
  to: number;
  text: string;
}

interface Region {
  from: number;
  to: number;
  replacements: Replacement[];
}

/** The original range of a character in the draft. All characters of one replacement share it. */
interface Origin extends Span {
  isOwn: boolean;
}

export class Draft {
  text: string;
  #origins: Origin[];
  readonly #deleted: Span[] = [];
  readonly highlights: Highlight[] = [];

  constructor(source: Pick<ReadText, "text" | "spanOf">) {
    this.text = source.text;
    this.#origins = Array.from({ length: source.text.length }, (_, i) => ({
      ...source.spanOf(i, i + 1),
      isOwn: true,
    }));
  }

  /** Applies replacements, which must be in order and must not overlap. */
  replace(replacements: Replacement[]): void {
    if (!this.text) return;
    let text = "";
    let at = 0;
    const origins: Origin[] = [];
    const copy = (to: number) => {
      text += this.text.slice(at, to);
      for (; at < to; at++) {
        const origin = this.#origins[at];
        if (origin) origins.push(origin);
      }
    };
    for (const region of this.#regions(replacements)) {
      copy(region.from);
      const span = this.#under(region.from, region.to);
      const changed = this.#changed(region);
      if (!changed) this.#deleted.push(span);
      text += changed;
      const origin = { ...span, isOwn: false };
      for (let i = 0; i < changed.length; i++) origins.push(origin);
      at = region.to;
    }
    copy(this.text.length);
    this.text = text;
    this.#origins = origins;
  }

  highlight(from: number, to: number, style: string): void {
    if (to > from) this.highlights.push({ ...this.#under(from, to), style });
  }

  get edits(): Edit[] {
    const edits: Edit[] = [];
    let last: Origin | undefined;
    for (const [i, origin] of this.#origins.entries()) {
      const edit = edits.at(-1);
      if (!origin.isOwn && origin === last && edit) edit.text += this.text[i] ?? "";
      else if (!origin.isOwn) edits.push({ start: origin.start, end: origin.end, text: this.text[i] ?? "" });
      last = origin;
    }
    // Deletions inside a later replacement are part of it.
    const isCovered = (span: Span) => edits.some(({ start, end }) => start <= span.start && end >= span.end);
    const deleted = this.#deleted.filter((span) => !isCovered(span)).map((span) => ({ ...span, text: "" }));
    return [...edits, ...deleted].sort((a, b) => a.start - b.start);
  }

  /** The ranges that change. A change within an earlier replacement extends to the whole of that replacement. */
  #regions(replacements: Replacement[]): Region[] {
    const regions: Region[] = [];
    for (const replacement of replacements) {
      let { from, to } = replacement;
      // An insertion is recorded at the next character.
      if (from === to && to < this.text.length) to++;
      else if (from === to) from--;
      while (from > 0 && this.#isOneEdit(from - 1, from)) from--;
      while (to < this.text.length && this.#isOneEdit(to - 1, to)) to++;
      const last = regions.at(-1);
      if (last && from < last.to) {
        last.to = Math.max(last.to, to);
        last.replacements.push(replacement);
      } else regions.push({ from, to, replacements: [replacement] });
    }
    return regions;
  }

  #isOneEdit(a: number, b: number): boolean {
    const origin = this.#origins[a];
    return origin !== undefined && !origin.isOwn && origin === this.#origins[b];
  }

  #changed({ from, to, replacements }: Region): string {
    let text = "";
    let at = from;
    for (const replacement of replacements) {
      text += this.text.slice(at, replacement.from) + replacement.text;
      at = replacement.to;
    }
    return text + this.text.slice(at, to);
  }

  #under(from: number, to: number): Span {
    return { start: this.#origins[from]?.start ?? 0, end: this.#origins[to - 1]?.end ?? 0 };
  }
}
