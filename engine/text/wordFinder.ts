// Finds the words of a list in a text, preferring the longest at each position. The list is in lower case.

export interface FoundWord {
  word: string;
  start: number;
}

const letter = /[\p{L}\p{M}\p{N}]/u;

export class WordFinder {
  readonly #byFirst = new Map<string, string[]>();

  /** `isSpaced`: the language separates words by spaces, so only whole words match. */
  constructor(
    words: Iterable<string>,
    readonly isSpaced: boolean,
  ) {
    for (const word of [...words].sort((a, b) => b.length - a.length)) {
      const first = word.charAt(0);
      const known = this.#byFirst.get(first);
      if (known) known.push(word);
      else this.#byFirst.set(first, [word]);
    }
  }

  find(text: string): FoundWord[] {
    const lower = text.toLowerCase();
    // A few letters have another length in lower case, which would shift all offsets after them.
    const searched = lower.length === text.length ? lower : text;
    const found: FoundWord[] = [];
    for (let at = 0; at < searched.length; at++) {
      const word = this.#byFirst.get(searched.charAt(at))?.find((each) => this.#isAt(searched, each, at));
      if (!word) continue;
      found.push({ word, start: at });
      at += word.length - 1;
    }
    return found;
  }

  #isAt(text: string, word: string, at: number): boolean {
    if (!text.startsWith(word, at)) return false;
    return (
      !this.isSpaced || (!letter.test(text.charAt(at - 1)) && !letter.test(text.charAt(at + word.length)))
    );
  }
}
