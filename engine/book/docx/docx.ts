// DOCX. Reads the document's XML in order.

import type { Block, CellFormat, Look, NoteKind, Picture, WordDocument } from "../word/model";
import { Story } from "../word/story";
import type { Archive } from "../zip";
import { mathMlOf } from "./formulas";
import { fontsIn, type Part, readPart, targetsOf } from "./package";
import { Styles } from "./styles";
import { child, childrenOf, descendants, isOn, textIn, valueIn, type XmlNode } from "./xml";

/** State shared by the body, notes, headers and other parts. */
interface Shared {
  styles: Styles;
  /** By type and number, such as "footnote 2". */
  notes: Map<string, { node: XmlNode; part: Part }>;
  /** The data of diagrams by file name. */
  diagrams: Map<string, XmlNode>;
}

/**
 * Collects styles, notes and diagrams before it reads the body, because the text refers to them by
 * number or file name and they are looked up at that moment. Headers and footers are read last,
 * each into a box of its own in `margins`.
 */
export async function readDocx(archive: Archive): Promise<WordDocument> {
  const [path = "word/document.xml"] = targetsOf(await readPart(archive, ""), "officeDocument");
  const main = await readPart(archive, path);
  const body = child(main.root, "body");
  if (!body) throw new Error("The document has no body");
  const related = (kind: string) => readPart(archive, targetsOf(main, kind)[0] ?? `word/${kind}.xml`);
  const styles = (await related("styles")).root;
  const shared: Shared = {
    styles: new Styles(styles, (await related("numbering")).root),
    notes: new Map(),
    diagrams: new Map(),
  };
  // The key consists of the element's name and its number, which must match the key that `#note`
  // builds from a reference.
  for (const part of [await related("footnotes"), await related("endnotes"), await related("comments")]) {
    for (const node of part.root.children)
      shared.notes.set(`${node.name} ${node.attributes.id}`, { node, part });
  }
  for (const file of targetsOf(main, "diagramData"))
    shared.diagrams.set(file, (await readPart(archive, file)).root);
  const document: WordDocument = { body: read(body, main, shared), margins: [] };
  for (const file of [...targetsOf(main, "header"), ...targetsOf(main, "footer")]) {
    const part = await readPart(archive, file);
    document.margins.push({ kind: "box", blocks: read(part.root, part, shared) });
  }
  return { ...document, fonts: fontsIn(await related("fontTable")) };
}

/**
 * Each body, note, header or text box gets its own `Flow`, so its story and table depth start
 * afresh. Only `shared` is common to them. `part` must be the one that contains the node, because
 * relation numbers are valid only within their part.
 */
function read(node: XmlNode, part: Part, shared: Shared): Block[] {
  const flow = new Flow(part, shared);
  flow.walk(node, {});
  return flow.story.finish();
}

const signs = new Map([
  ["tab", "\t"],
  ["ptab", "\t"],
  ["noBreakHyphen", "-"],
]);
/** Elements with properties, and text that tracked changes have deleted. */
const unshown = /Pr$|^(del|moveFrom|tblGrid|tblPrEx)$/;
/** EMUs, the unit of drawings, in a twip. */
const emus = 635;

/**
 * Walks the XML recursively and passes each piece to `story` in document order. The formatting
 * goes down as the `look` argument, so it ends with the element that set it.
 */
class Flow {
  readonly story = new Story();
  #depth = 0;

  constructor(
    readonly part: Part,
    readonly shared: Shared,
  ) {}

  walk(parent: XmlNode | undefined, look: Look): void {
    for (const node of parent?.children ?? []) this.#read(node, look);
  }

  #read(node: XmlNode, look: Look): void {
    const { story, shared } = this;
    const { name, attributes } = node;
    switch (name) {
      case "p": {
        // The style is needed before the content, as runs build on its look, but the paragraph is
        // ended only after its content. The walk meets `pPr` again and skips it through `unshown`.
        const style = shared.styles.paragraph(child(node, "pPr"));
        this.walk(node, style.look);
        story.endParagraph(style.format, this.#depth);
        break;
      }
      case "r":
        this.walk(node, shared.styles.run(child(node, "rPr"), look));
        break;
      case "t":
      // The instruction of a field is sent as ordinary text. The story can tell it from the result
      // only by the calls to `startField` and `startResult` around it.
      case "instrText":
        story.text(node.text, look);
        break;
      case "sym":
        // The character is given as a hexadecimal number, so "F0B7" becomes U+F0B7. It has its
        // meaning only in the named font, which therefore replaces that of the run.
        story.text(String.fromCharCode(Number.parseInt(attributes.char ?? "", 16)), {
          ...look,
          font: attributes.font,
        });
        break;
      case "br":
      case "cr":
        // Page and column breaks become a space, which keeps the words on both sides apart. Other
        // breaks start a new line.
        if (/^(page|column)$/.test(attributes.type ?? "")) story.text(" ", look);
        else story.add({ kind: "break" });
        break;
      case "tbl":
        this.#table(node);
        break;
      case "bookmarkStart":
        if (attributes.name) story.add({ kind: "anchor", name: attributes.name });
        break;
      case "hyperlink":
        // A link within the document has only an anchor and becomes "#name". With a relation too,
        // the anchor is appended to its target. `endField` closes links as well as fields.
        story.startLink(
          (this.part.relations.get(attributes.id)?.target ?? "") +
            (attributes.anchor ? `#${attributes.anchor}` : ""),
        );
        this.walk(node, look);
        story.endField();
        break;
      case "fldSimple":
        // The whole field is one element here, so this makes the same sequence of calls that
        // `fldChar` elements spread over several runs.
        story.startField();
        story.text(attributes.instr ?? "", look);
        story.startResult();
        this.walk(node, look);
        story.endField();
        break;
      case "fldChar":
        if (attributes.fldCharType === "begin") story.startField();
        else if (attributes.fldCharType === "separate") story.startResult();
        else story.endField();
        break;
      case "footnoteReference":
        this.#note("footnote", attributes.id);
        break;
      case "endnoteReference":
        this.#note("endnote", attributes.id);
        break;
      case "commentReference":
        this.#note("comment", attributes.id);
        break;
      case "altChunk":
        story.addPage(this.part.relations.get(attributes.id)?.target ?? "", this.#depth);
        break;
      case "ruby":
        story.add({
          kind: "ruby",
          base: textIn(child(node, "rubyBase")),
          reading: textIn(child(node, "rt")),
        });
        break;
      case "oMathPara":
      case "oMath":
        // Formulas inside `oMathPara` differ from `node` and are set on their own line. A bare
        // `oMath` stays within the text.
        for (const formula of name === "oMath" ? [node] : childrenOf(node, "oMath"))
          story.add({ kind: "formula", mathMl: mathMlOf(formula, formula !== node) });
        break;
      case "drawing":
      case "pict":
      case "object":
        this.#drawing(node, { width: 0, height: 0 });
        break;
      case "AlternateContent":
        this.walk(choiceIn(node), look);
        break;
      default:
        // Unknown elements are treated as mere containers and their children are read, so text in
        // an unfamiliar wrapper is kept. Property elements and deleted text are left out with all
        // their content.
        if (signs.has(name)) story.text(signs.get(name) ?? "", look);
        else if (!unshown.test(name)) this.walk(node, look);
    }
  }

  #note(kind: NoteKind, id = ""): void {
    const key = `${kind} ${id}`;
    const note = this.shared.notes.get(key);
    if (!note) return;
    // Removed first, since a note may refer to itself.
    this.shared.notes.delete(key);
    // The note is read with its own part, since its links and pictures use the relations of that
    // part. A second reference to the same note finds nothing and adds nothing.
    this.story.add({ kind, blocks: read(note.node, note.part, this.shared) });
  }

  #table(table: XmlNode): void {
    const grid = childrenOf(child(table, "tblGrid"), "gridCol").map(({ attributes }) =>
      Number.parseFloat(attributes.w ?? ""),
    );
    const isRtl = isOn(child(child(table, "tblPr"), "bidiVisual"));
    // Tables inside cells raise `#depth` further while the cells are walked, and lower it again at
    // their end. `depth` keeps the level of this table for its own cells and rows.
    const depth = ++this.#depth;
    for (const row of descendants(table, "tr")) {
      // Rows deleted by a tracked change are omitted.
      if (child(child(row, "trPr"), "del")) continue;
      const cells: CellFormat[] = [];
      let [column, edge] = [0, 0];
      const add = (span: number, format: Omit<CellFormat, "edge">) => {
        // `edge` is the right edge of the cell, summed over the row in twips. Columns count as at
        // least 100, and as 1440 if their width is unknown: with a grid of 2000 and 50, a span of
        // 3 ends at 2000 + 100 + 1440 = 3540. The limit of 64 bounds the loop when a file gives a
        // huge span.
        for (let i = 0; i < Math.min(span, 64); i++) edge += Math.max(100, grid[column++] || 1440);
        cells.push({ ...format, edge });
        this.story.endCell(depth);
      };
      const skipped = Number(valueIn(child(row, "trPr"), "gridBefore"));
      // Columns skipped at the start of a row become one empty cell, so that the following edges
      // still agree with the other rows.
      if (skipped) add(skipped, {});
      for (const cell of descendants(row, "tc")) {
        const properties = child(cell, "tcPr");
        // A merged cell continues the previous one unless its value is "restart", so an element
        // without a value also continues.
        const goesOn = (name: string) => child(properties, name) && valueIn(properties, name) !== "restart";
        // The content must come first, because `add` ends the cell in the story.
        this.walk(cell, {});
        add(Number(valueIn(properties, "gridSpan")) || 1, {
          joins: goesOn("vMerge") ? "above" : goesOn("hMerge") ? "before" : undefined,
          fill: child(properties, "shd")?.attributes.fill,
        });
      }
      this.story.endRow({ cells, isRtl }, depth);
    }
    this.#depth--;
  }

  /** Shows the pictures and texts of a DrawingML or VML drawing. `frame` has the properties of the enclosing shapes. */
  #drawing(node: XmlNode, frame: Omit<Picture, "source">): void {
    const { name, attributes } = node;
    const relation = this.part.relations.get(
      attributes.embed ?? attributes.dm ?? attributes.id ?? attributes.relid,
    );
    // Pictures outside the archive are skipped.
    if (name === "blip" || name === "imagedata") {
      if (relation && !relation.isOutside)
        this.story.add({ kind: "picture", picture: { ...frame, source: relation.target } });
    } else if (name === "txbxContent") this.story.addBox(read(node, this.part, this.shared));
    else if (name === "textpath" && attributes.string) this.story.text(attributes.string, {});
    else if (name === "relIds") this.#diagram(this.shared.diagrams.get(relation?.target ?? ""));
    else {
      // The nearest shape with a size determines the frame. Where `frameOf` finds none, it returns
      // an empty object and the enclosing values remain.
      const inner = { ...frame, ...frameOf(node) };
      for (const each of (name === "AlternateContent" ? choiceIn(node) : node)?.children ?? [])
        this.#drawing(each, inner);
    }
  }

  /**
   * The layout of a diagram is not reproduced. The paragraphs in its data become a bulleted list
   * in a box.
   */
  #diagram(data: XmlNode | undefined): void {
    const box = new Story();
    for (const line of descendants(data, "p")) {
      box.text(textIn(line), {});
      box.endParagraph({ label: "•" });
    }
    this.story.addBox(box.finish());
  }
}

/** Alternatives for new and old programs. Where only new ones can draw the object, the fallback contains a picture. */
function choiceIn(alternatives: XmlNode): XmlNode | undefined {
  // With "wps" the choice is read, with an unlisted requirement the fallback. If there is no
  // fallback, the choice is better than nothing.
  const choice = child(alternatives, "Choice");
  return /^wp[sgc]\b|^a14$/.test(choice?.attributes.Requires ?? "")
    ? choice
    : (child(alternatives, "Fallback") ?? choice);
}

const twipsIn: Record<string, number> = { pt: 20, in: 1440, cm: 567, mm: 56.7, px: 15 };

function frameOf(node: XmlNode): Partial<Picture> {
  const extent = child(node, "extent") ?? child(child(child(node, "spPr"), "xfrm"), "ext");
  if (extent) {
    const { cx, cy } = extent.attributes;
    const description = child(node, "docPr")?.attributes.descr;
    // In a group, the unit may be anything, so the picture keeps its own size.
    const scale = Number(cx) > 20_000 || Number(cy) > 20_000 ? 1 / emus : 0;
    // 1,828,800 EMUs become 2880 twips, which is 2 inches. A scale of 0 gives a size of 0.
    return { width: Number(cx) * scale, height: Number(cy) * scale, ...(description && { description }) };
  }
  const { style } = node.attributes;
  const length = (side: string) => {
    // The name must follow the start or a semicolon, so "max-width" is not taken for "width".
    // "width:72pt" gives 72 × 20 = 1440, and a missing or unknown unit gives 0.
    const [, value, unit = ""] = style?.match(new RegExp(`(?:^|;)\\s*${side}:\\s*([\\d.]+)([a-z]*)`)) ?? [];
    return Number(value) * (twipsIn[unit] ?? 0) || 0;
  };
  return style ? { width: length("width"), height: length("height") } : {};
}
