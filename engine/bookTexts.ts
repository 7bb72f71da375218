// The texts of a book's documents, and the pieces of them that are laid out in frames.

import { type Book, isFixedPage } from "./book/book";
import { cachePromise } from "./cachePromise";
import { cfiStep } from "./locations";
import type { Span } from "./text/blocks";
import { type Direction, directionOfText, isLanguageFromRight, markParagraphs } from "./text/direction";
import { SectionText } from "./text/sectionText";
import { cleanTree } from "./view/cleanTree";
import { spellFences } from "./view/formulas";
import { boxDrawings } from "./view/pageSize";
import type { PieceContent } from "./view/pageView";
import { copyPiece, cutPieces } from "./view/pieces";
import type { Resources } from "./view/resources";

const mostKept = 6;

export class BookTexts {
  /** A cache of the last few texts, the most recently used last. */
  readonly #kept = new Map<number, Promise<SectionText>>();
  readonly #pieces = new WeakMap<SectionText, Span[]>();

  constructor(
    readonly book: Book,
    readonly resources: Resources,
  ) {}

  get(section: number): Promise<SectionText> {
    const text = this.#kept.get(section) ?? this.load(section);
    this.#kept.delete(section);
    cachePromise(this.#kept, section, text);
    const oldest = this.#kept.keys().next().value;
    if (this.#kept.size > mostKept && oldest !== undefined) this.#kept.delete(oldest);
    return text;
  }

  /** Not cached: for passes through the whole book. */
  async load(index: number): Promise<SectionText> {
    const section = this.book.sections[index];
    if (!section) throw new Error(`The book has no document ${index}`);
    return new SectionText(await section.load(), index, cfiStep(section.cfi, index));
  }

  /** Drops a cached text if its document has changed. Returns whether it has. */
  async refresh(index: number): Promise<boolean> {
    const known = await this.#kept.get(index);
    if (!known || known.text === (await this.load(index)).text) return false;
    return this.#kept.delete(index);
  }

  piecesOf(text: SectionText): Span[] {
    let pieces = this.#pieces.get(text);
    if (!pieces) {
      pieces = cutPieces(text);
      this.#pieces.set(text, pieces);
    }
    return pieces;
  }

  pieceAt(text: SectionText, offset: number): Span {
    const piece = this.piecesOf(text).findLast(({ start }) => start <= offset);
    return piece ?? { start: 0, end: text.length };
  }

  /** The index of the piece before or after a part of the text; null where there is none. */
  pieceBeside(text: SectionText, { start, end }: Span, step: 1 | -1): number | null {
    const index = this.piecesOf(text).findIndex((piece) =>
      step > 0 ? piece.start === end && piece.end > end : piece.end === start && piece.start < start,
    );
    return index < 0 ? null : index;
  }

  /** The writing direction, for a text whose markup does not give one. */
  directionOf(text: SectionText): Direction {
    return directionOfText(text) ?? (isLanguageFromRight(this.book.metadata.language) ? "rtl" : "ltr");
  }

  /** Prepares a piece for its frame: waits for the files that it needs, and for `others`. */
  async prepare(text: SectionText, piece: Span, others: Iterable<unknown>): Promise<PieceContent> {
    const href = this.book.sections[text.index]?.href ?? "";
    const tree = copyPiece(text, piece);
    cleanTree(tree);
    spellFences(tree);
    boxDrawings(tree);
    const hasWords = /\S/.test(tree.textContent ?? "");
    const [sheets] = await Promise.all([
      this.resources.sheets(text.document, href, ({ isFont }) => hasWords || !isFont),
      this.resources.fillPictures(tree, href),
      ...others,
    ]);
    const isTold =
      text.root.closest("[dir],[style*=direction]") || sheets.some((css) => /[^-]direction\s*:/.test(css));
    if (!isTold && !isFixedPage(this.book, text.index)) markParagraphs(tree, this.directionOf(text));
    return { text, piece, tree, sheets };
  }
}
