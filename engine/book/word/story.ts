// Collects the content of one text flow (the body, a note, a text box) in file order: a paragraph's format follows its
// text, a row's format follows its cells, and fields may extend over several of them.

import { claim } from "../memory";
import { fromSymbolFont } from "../office/symbols";
import type { Block, Inline, Look, ParagraphFormat, RowFormat } from "./model";

interface Field {
  /** The field code, such as `HYPERLINK "address"`. The result is the text that was last displayed for it. */
  instruction: string;
  hasResult: boolean;
  link?: string;
}

/** The body at depth 0; deeper levels hold the current cell and the previous cells of its row. */
interface Level {
  blocks: Block[];
  cells: Block[][];
}

const deepest = 12;

export class Story {
  #inlines: Inline[] = [];
  #boxes: Block[] = [];
  readonly #fields: Field[] = [];
  readonly #levels: Level[] = [{ blocks: [], cells: [] }];

  text(text: string, look: Look): void {
    const field = this.#fields.findLast(({ hasResult }) => !hasResult);
    if (field) field.instruction += text;
    else if (text && !look.hidden && !look.deleted)
      this.add({ kind: "text", text: fromSymbolFont(text, look.font ?? ""), look });
  }

  add(inline: Inline): void {
    if (this.#fields.some(({ hasResult }) => !hasResult)) return;
    claim(inline.kind === "text" ? 100 + inline.text.length * 2 : 100);
    const link = this.#fields.findLast((field) => field.link)?.link;
    this.#inlines.push(link ? { ...inline, link } : inline);
  }

  /** A text box. It is inserted after the paragraph to which it is anchored. */
  addBox(blocks: Block[]): void {
    this.#boxes.push({ kind: "box", blocks });
  }

  addPage(path: string, depth: number): void {
    this.#level(depth).blocks.push({ kind: "page", path });
  }

  startField(): void {
    if (this.#fields.length > 100) this.#fields.shift();
    this.#fields.push({ instruction: "", hasResult: false });
  }

  startResult(): void {
    const field = this.#fields.at(-1);
    // Page numbers are meaningless here, so they are dropped like the field code.
    if (!field || /^\s*(PAGE|NUMPAGES|SECTIONPAGES)\b/i.test(field.instruction)) return;
    field.hasResult = true;
    field.link = linkOf(field.instruction);
  }

  /** A link that is not stored as a field; `endField` ends it. */
  startLink(link: string): void {
    this.#fields.push({ instruction: "", hasResult: true, link });
  }

  endField(): void {
    const instruction = this.#fields.pop()?.instruction.trim() ?? "";
    // These fields have no result: the symbol is given in the field code.
    const [, code, font] = instruction.match(/^SYMBOL\s+(\w+)(?:.*\\f\s+"([^"]*))?/i) ?? [];
    const [, reading, base] = instruction.match(/^EQ\b.*\\s\\up ?\d+\(([^)]*)\)[,;]([^)]*)\)/i) ?? [];
    const button = instruction.match(/^(?:MACRO|GOTO)BUTTON\s+\S+\s+(.*)/i)?.[1];
    if (Number(code) > 31) this.text(String.fromCharCode(Number(code)), { font });
    else if (reading && base) this.add({ kind: "ruby", base, reading });
    else if (button) this.text(button, {});
    else if (/^FORMCHECKBOX/i.test(instruction)) this.text("☐", {});
  }

  /** `depth` is the number of enclosing tables. */
  endParagraph(format: ParagraphFormat, depth = 0): void {
    claim(200);
    const { blocks } = this.#level(depth);
    blocks.push({ ...format, kind: "paragraph", inlines: this.#inlines });
    for (const box of this.#boxes) blocks.push(box);
    this.#inlines = [];
    this.#boxes = [];
    // An unclosed field code must not swallow the rest of the document.
    for (const field of this.#fields) if (field.instruction.length > 2000) field.hasResult = true;
  }

  endCell(depth: number): void {
    const level = this.#level(depth);
    level.cells.push(level.blocks);
    level.blocks = [];
  }

  endRow(format: RowFormat, depth: number): void {
    const level = this.#level(depth);
    const outer = this.#levels.at(-2)?.blocks;
    if (level.blocks.length && outer) this.endCell(depth);
    if (!level.cells.length || !outer) return;
    let edge = Number.NEGATIVE_INFINITY;
    const cells = level.cells.splice(0).map((blocks, i) => {
      const own = format.cells[i];
      edge = own && own.edge > edge ? own.edge : Math.max(edge, 0) + 1440;
      return { ...own, edge, blocks };
    });
    const last = outer.at(-1);
    if (last?.kind === "table") last.rows.push({ ...format, cells });
    else outer.push({ kind: "table", rows: [{ ...format, cells }] });
  }

  get isInParagraph(): boolean {
    return this.#inlines.length + this.#boxes.length > 0;
  }

  finish(): Block[] {
    if (this.isInParagraph) this.endParagraph({});
    return this.#level(0).blocks;
  }

  #level(depth: number): Level {
    const wanted = Math.max(0, Math.min(depth, deepest));
    while (this.#levels.length > wanted + 1) {
      // The content of an unfinished row becomes normal text.
      const { cells, blocks } = this.#levels.pop() ?? { cells: [], blocks: [] };
      for (const block of [...cells, blocks].flat()) this.#levels.at(-1)?.blocks.push(block);
    }
    for (;;) {
      const level = this.#levels[wanted];
      if (level) return level;
      this.#levels.push({ blocks: [], cells: [] });
    }
  }
}

function linkOf(instruction: string): string | undefined {
  const words = [...instruction.matchAll(/"([^"]*)"|\S+/g)].map((word) => word[1] ?? word[0]);
  const [name = "", first = ""] = words;
  if (/^(PAGE|NOTE)?REF$/i.test(name)) return words.includes("\\h") ? `#${first}` : undefined;
  if (!/^HYPERLINK$/i.test(name)) return undefined;
  const place = words.includes("\\l") ? words[words.indexOf("\\l") + 1] : "";
  return (first.startsWith("\\") ? "" : first) + (place ? `#${place}` : "");
}
