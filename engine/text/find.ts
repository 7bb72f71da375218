// Finds text regardless of white space: the app returns sentences with spaces removed or changed, and notes are stored
// without their line breaks.

export interface Found {
  start: number;
  end: number;
}

/** Fewer characters would match by chance. */
const shortestEnd = 5;

/** A text without white space and pictures, and a map back to the original offsets. */
export class TightText {
  readonly tight: string;
  readonly #offsets: Uint32Array;

  constructor(readonly text: string) {
    const offsets = new Uint32Array(text.length + 1);
    let count = 0;
    const pattern = /[^\s\ufffc\u00ad\u200b]+/g;
    const parts: string[] = [];
    for (const match of text.matchAll(pattern)) {
      parts.push(match[0]);
      for (let i = 0; i < match[0].length; i++) offsets[count++] = match.index + i;
    }
    this.tight = parts.join("");
    this.#offsets = offsets;
  }

  /** The first occurrence at or after `from` or, if there is none, the first in the whole text. */
  find(needle: string, from = 0): Found | null {
    const wanted = tighten(needle);
    if (!wanted) return null;
    let at = this.tight.indexOf(wanted, this.#tightOffset(from));
    if (at < 0) at = this.tight.indexOf(wanted);
    return at < 0 ? null : this.#found(at, wanted.length);
  }

  /** The occurrence nearest to `near`. */
  findNearest(needle: string, near: number): Found | null {
    const wanted = tighten(needle);
    if (!wanted) return null;
    const target = this.#tightOffset(near);
    const after = this.tight.indexOf(wanted, target);
    const before = this.tight.lastIndexOf(wanted, target);
    if (after < 0 && before < 0) return null;
    const isBefore = after < 0 || (before >= 0 && target - before <= after - target);
    return this.#found(isBefore ? before : after, wanted.length);
  }

  /** The longest beginning of `needle` that is at this offset; null if the text there is different. */
  findAt(needle: string, offset: number): Found | null {
    const wanted = tighten(needle);
    const at = this.#tightOffset(offset);
    const own = this.tight.slice(at, at + wanted.length);
    return own && wanted.startsWith(own) ? this.#found(at, own.length) : null;
  }

  /** The longest end of `needle` with which this text begins: the part that continues here from the previous document. */
  findEndOf(needle: string): Found | null {
    const wanted = tighten(needle);
    for (let at = 1; at <= wanted.length - shortestEnd; at++) {
      const own = this.tight.slice(0, wanted.length - at);
      if (own && wanted.startsWith(own, at)) return this.#found(0, own.length);
    }
    return null;
  }

  #found(at: number, length: number): Found {
    return { start: this.#offsets[at] ?? 0, end: (this.#offsets[at + length - 1] ?? 0) + 1 };
  }

  #tightOffset(offset: number): number {
    let low = 0;
    let high = this.tight.length;
    while (low < high) {
      const middle = (low + high) >> 1;
      if ((this.#offsets[middle] ?? 0) < offset) low = middle + 1;
      else high = middle;
    }
    return low;
  }
}

const known = new WeakMap<object, TightText>();

/** Cached for each document. */
export function tightTextOf(document: { text: string }): TightText {
  const tight = known.get(document) ?? new TightText(document.text);
  known.set(document, tight);
  return tight;
}

export function tighten(text: string): string {
  return text.replace(/[\s\ufffc\u00ad\u200b]+/g, "");
}
