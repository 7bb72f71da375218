// DOC, from Word 2 to Word 2003. The text is a sequence of characters, in which control characters end paragraphs and
// cells and mark pictures, notes and fields.

import { decodeCodePage } from "../office/codePages";
import type { Block, NoteKind, WordDocument } from "../word/model";
import { type List, nextLabel } from "../word/numbering";
import { Story } from "../word/story";
import { pictureAt, type Shape, shapesOf } from "./drawings";
import { type DocParagraph, Formats, type RunFormat } from "./formats";
import { listsOf } from "./lists";
import { DocText, type Run } from "./text";
import { i32, openWordFile, type Stretch, stretchesIn, u8, u16, type WordFile } from "./wordFile";

const marks = {
  picture: 1,
  cell: 7,
  shape: 8,
  tab: 9,
  line: 11,
  page: 12,
  paragraph: 13,
  column: 14,
  field: 19,
  result: 20,
  fieldEnd: 21,
  hyphen: 30,
};

export function readDoc(bytes: Uint8Array): WordDocument {
  const file = openWordFile(bytes);
  const reader = new DocReader(file);
  const body = reader.read(file.flow("body"));

  // The body must be read first, since its shapes remove their boxes from the map and `otherBoxes`
  // appends just what is left.
  return { body: [...body, ...reader.otherBoxes()], margins: reader.read(file.flow("margins")) };
}

class DocReader {
  readonly #text: DocText;
  readonly #formats: Formats;
  readonly #lists: List[];
  readonly #shapes: Map<number, Shape[]>;
  readonly #bookmarks: Map<number, string[]>;
  /** Notes by the offset of their reference, and text boxes by their shape. Each is removed when it is read. */
  readonly #notes = new Map<number, Stretch & { kind: NoteKind }>();
  readonly #boxes = new Map<number, Stretch>();
  #oldCount = 0;

  constructor(readonly file: WordFile) {
    this.#text = new DocText(file);
    this.#formats = new Formats(file);
    this.#lists = listsOf(file, this.#formats);
    this.#shapes = shapesOf(file);
    this.#bookmarks = bookmarksOf(file);
    // Tables count from the start of their own flow, while `read` needs positions in the whole
    // text. With a flow from 5000 to 5600, the stretch 100 to 700 becomes 5100 to 5600.
    const within = (flow: Stretch, { start, end }: Stretch) => ({
      start: flow.start + start,
      end: Math.min(flow.end, flow.start + end),
    });
    for (const kind of ["footnote", "endnote", "comment"] as const) {
      const signSize = kind !== "comment" ? 2 : file.version === 8 ? 30 : 20;
      // The two tables run in parallel: the i-th reference belongs to the i-th text, and a
      // reference without a text is passed over.
      const texts = stretchesIn(file.table(`${kind}s`), 0);
      for (const [i, { start }] of stretchesIn(file.table(`${kind}Signs`), signSize).entries()) {
        const text = texts[i];
        if (text) this.#notes.set(start, { ...within(file.flow(`${kind}s`), text), kind });
      }
    }
    // Here all boxes form one stretch. It is kept under 0, the id that a shape without an identity
    // also gets; if none claims it, `otherBoxes` yields it.
    if (file.version < 8) this.#boxes.set(0, file.flow("boxes"));
    else {
      for (const box of stretchesIn(file.table("boxes"), 22)) {
        const isUnused = u16(box.record, 8);
        if (!isUnused) this.#boxes.set(i32(box.record, 14), within(file.flow("boxes"), box));
      }
    }
  }

  /**
   * Runs wait until a mark ends their paragraph. Notes and boxes met on the way are read by a
   * nested call with its own story, while the old numbering count and the maps of notes and boxes
   * are shared by the whole reader.
   */
  read(stretch: Stretch): Block[] {
    const story = new Story();
    let waiting: Run[] = [];
    // A run's formatting is based on the paragraph's style, which is only known at the end of the paragraph.
    for (const whole of this.#text.runs(stretch)) {
      for (const run of this.#cut(whole)) {
        const mark = codeOf(run);
        if (mark === marks.paragraph || mark === marks.cell || mark === marks.page) {
          this.#paragraph(story, waiting, run);
          waiting = [];
        } else waiting.push(run);
      }
    }
    for (const run of waiting) this.#run(story, run, this.#formats.run(0, run.changes));
    return story.finish();
  }

  /** Text boxes to which no shape in the body refers. */
  otherBoxes(): Block[] {
    return [...this.#boxes.values()].map((box) => ({ kind: "box", blocks: this.read(box) }));
  }

  /** Splits a run at control characters, and wherever something is anchored in the text. */
  *#cut(run: Run): Generator<Run> {
    const { bytes, width, start, offset } = run;
    const count = Math.floor(bytes.length / width);
    const isControl = (i: number) => (width === 2 ? u16(bytes, i * 2) : u8(bytes, i)) < 32;
    // The text "ab", a tab and "c" gives three runs: cuts fall before the tab, after it and at the
    // end. Since `i` starts at 1, an empty run yields nothing, so `codeOf` has a character to
    // read. Notes and bookmarks need cuts because `#run` looks them up by the start of a run.
    for (let [from, i] = [0, 1]; i <= count; i++) {
      if (
        i < count &&
        !isControl(i) &&
        !isControl(i - 1) &&
        !this.#bookmarks.has(start + i) &&
        !this.#notes.has(start + i)
      )
        continue;
      yield {
        ...run,
        start: start + from,
        offset: offset + from * width,
        bytes: bytes.subarray(from * width, i * width),
      };
      from = i;
    }
  }

  #paragraph(story: Story, runs: Run[], end: Run): void {
    const { style, changes } = this.#text.paragraphAt(end.offset);
    const format = this.#formats.paragraph(style, [...changes, ...end.pieceChanges]);
    // The end mark goes through `#run` too: it adds no text, but a note or bookmark may be
    // anchored at it.
    for (const run of [...runs, end]) this.#run(story, run, this.#formats.run(style, run.changes));
    const { depth, row, endsRow, endsInnerCell, align, heading, isRtl, indent, listLevel } = format;
    if (endsRow) {
      story.endRow(row, Math.max(1, depth));
      return;
    }
    // An empty paragraph at a page break or with a deleted mark asks for no label, so it neither
    // advances nor resets the old count.
    const isLeftOut =
      !story.isInParagraph && (codeOf(end) === marks.page || this.#formats.run(style, end.changes).deleted);
    story.endParagraph(
      { align, heading, isRtl, indent, listLevel, label: isLeftOut ? "" : this.#label(format) },
      depth,
    );
    // The paragraph has to end before its cell does. Cells of inner tables are recognised by a
    // modifier instead of the cell mark.
    if (depth > 0 && (codeOf(end) === marks.cell || endsInnerCell)) story.endCell(depth);
  }

  /**
   * List numbers count from 1, so 0 finds no list. For the old levels 10, 10, 11, 10 the labels
   * are "1.", "2.", "•", "1.".
   */
  #label({ list = 0, listLevel = 0, oldListLevel }: DocParagraph): string {
    const own = this.#lists[list - 1];
    // Word 6 distinguishes numbered paragraphs (10) and bulleted ones (11).
    this.#oldCount = oldListLevel === 10 ? this.#oldCount + 1 : 0;
    if (own) return nextLabel(own, listLevel);
    return oldListLevel === 11 ? "•" : this.#oldCount ? `${this.#oldCount}.` : "";
  }

  #run(story: Story, run: Run, format: RunFormat): void {
    for (const name of this.#bookmarks.get(run.start) ?? []) story.add({ kind: "anchor", name });
    const note = this.#notes.get(run.start);
    this.#notes.delete(run.start);
    if (note && !format.deleted) story.add({ kind: note.kind, blocks: this.read(note) });
    // Field marks reach the story even in hidden or deleted text, so that starts and ends stay
    // paired; other control characters are dropped there.
    const code = codeOf(run);
    if (code >= 32) {
      const text = this.#formats.decode(run, format);
      // A symbol stands in the text as "(". The replacement is a function because a string would
      // have its "$" patterns interpreted.
      const { symbol } = format;
      if (symbol)
        story.text(
          text.replace(/\(/g, () => symbol.text),
          { ...format, font: symbol.font },
        );
      else story.text(text, format);
    } else if (code === marks.field) story.startField();
    else if (code === marks.result) story.startResult();
    else if (code === marks.fieldEnd) story.endField();
    else if (format.deleted || format.hidden) return;
    else if (code === marks.tab) story.text("\t", format);
    else if (code === marks.hyphen) story.text("-", format);
    else if (code === marks.line || code === marks.column) story.add({ kind: "break" });
    else if (code === marks.shape)
      for (const shape of this.#shapes.get(run.start) ?? []) this.#shape(story, shape);
    else if (code === marks.picture && format.picture !== undefined && !format.isFieldData) {
      const picture = pictureAt(this.file, format.picture);
      if (picture) story.add({ kind: "picture", picture });
    }
  }

  #shape(story: Story, { id, picture }: Shape): void {
    const box = this.#boxes.get(id);
    // Taken out before it is read, so a box that contains its own shape cannot recurse endlessly
    // and `otherBoxes` does not repeat it.
    this.#boxes.delete(id);
    if (picture) story.add({ kind: "picture", picture });
    if (box) story.addBox(this.read(box));
  }
}

function codeOf({ bytes, width }: Run): number {
  return width === 2 ? u16(bytes, 0) : u8(bytes, 0);
}

function bookmarksOf(file: WordFile): Map<number, string[]> {
  const names = file.table("bookmarkNames");
  const width = file.version === 8 ? 2 : 1;
  const bookmarks = new Map<number, string[]>();
  let at = width === 2 ? 6 : 2;
  for (const { start } of stretchesIn(file.table("bookmarks"), 4)) {
    // A name is its length, then its characters. In version 8, a length of 3 at 6 puts the text at
    // 8 to 14, where the next name begins. Names and stretches are matched by order, so an empty
    // name is stepped over as well.
    const end = at + width + u8(names, at) * width;
    const name = decodeCodePage(names.subarray(at + width, end), width === 2 ? 1200 : 1252);
    if (name) bookmarks.set(start, [...(bookmarks.get(start) ?? []), name]);
    at = end;
  }
  return bookmarks;
}
