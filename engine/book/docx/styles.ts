// The properties of runs and paragraphs in a DOCX, including inherited styles and lists.

import { headingOfStyle, type Look, type ParagraphFormat } from "../word/model";
import { type List, type ListLevel, nextLabel } from "../word/numbering";
import { child, childrenOf, descendants, isOn, valueIn, type XmlNode } from "./xml";

/**
 * `list` is the `numId` of the list the paragraph belongs to. It is needed only while styles are
 * merged: `paragraph()` takes it out and returns a `label` in its place.
 */
interface Format extends ParagraphFormat {
  list?: string;
}

interface Style {
  look: Look;
  format: Format;
}

/**
 * Run properties that are on or off, by their XML name without the prefix. Both kinds of
 * strikethrough share one field, so `lookOf` has to treat `dstrike` apart.
 */
const switches: Record<string, "bold" | "italic" | "underline" | "strike" | "caps" | "smallCaps" | "hidden"> =
  {
    b: "bold",
    i: "italic",
    u: "underline",
    strike: "strike",
    dstrike: "strike",
    caps: "caps",
    smallCaps: "smallCaps",
    vanish: "hidden",
  };
const highlights: Record<string, string> = {
  yellow: "ffff00",
  green: "00ff00",
  cyan: "00ffff",
  magenta: "ff00ff",
  blue: "0000ff",
  red: "ff0000",
};

/**
 * Sets a key only for a property that is present, because looks are merged by spreading one over
 * another. A stated "off" is kept as `false`, and a reset such as `baseline` as `undefined`, so
 * both override an inherited value, while a missing property leaves it alone.
 */
function lookOf(properties: XmlNode | undefined): Look {
  const look: Look = {};
  for (const property of properties?.children ?? []) {
    const { name, attributes } = property;
    const { val = "" } = attributes;
    const key = switches[name];
    // A `dstrike` that is off must not erase a `strike` that is on, since both write to the same
    // field. So `dstrike` can only switch it on.
    if (key && name !== "dstrike") look[key] = isOn(property);
    else if (key && isOn(property)) look[key] = true;
    else if (name === "vertAlign")
      look.shift = val === "superscript" ? "sup" : val === "subscript" ? "sub" : undefined;
    else if (name === "color") look.color = val;
    else if (name === "highlight")
      look.highlight = isOn(property) ? (highlights[val] ?? "aaaaaa") : undefined;
    else if (name === "sz") look.size = Number(val) || undefined;
    else if (name === "rFonts" && (attributes.ascii ?? attributes.asciiTheme))
      look.font = attributes.ascii ?? "";
  }
  return look;
}

/**
 * Like `lookOf`, sets only what is stated. An `outlineLvl` of 0 becomes heading 1, and 9 becomes
 * 0, which is no heading. The indent is that of the first line: a left indent of 720 with 360
 * hanging gives 360.
 */
function formatOf(properties: XmlNode | undefined): Format {
  const format: Format = {};
  for (const property of properties?.children ?? []) {
    const { name, attributes } = property;
    const { val = "", left, start } = attributes;
    // Any other alignment is stored as `undefined`, which still overrides a centred style when the
    // formats are spread.
    if (name === "jc")
      format.align = val === "center" ? val : val === "right" || val === "end" ? "end" : undefined;
    else if (name === "bidi") format.isRtl = isOn(property);
    else if (name === "outlineLvl") format.heading = Number(val) < 9 ? Number(val) + 1 : 0;
    else if (name === "ind" && (left ?? start))
      format.indent = Number(left ?? start) - Number(attributes.hanging ?? 0);
    else if (name === "numPr") {
      // Each half is set only if present, so a paragraph that states just its level keeps the list
      // of its style.
      if (child(property, "numId")) format.list = valueIn(property, "numId");
      if (child(property, "ilvl")) format.listLevel = Number(valueIn(property, "ilvl")) || 0;
    }
  }
  return format;
}

/**
 * Resolves styles when they are first asked for and keeps the results. The lists are read up
 * front, and their counts change with each numbered paragraph, so one instance serves one pass
 * through the document.
 */
export class Styles {
  readonly #nodes: Map<string | undefined, XmlNode>;
  readonly #resolved = new Map<string | undefined, Style>();
  readonly #lists = new Map<string | undefined, List>();
  readonly #base: Style;
  readonly #normal: string | undefined;

  constructor(styles: XmlNode, numbering: XmlNode) {
    const all = childrenOf(styles, "style");
    const defaults = child(styles, "docDefaults");
    // A style without an id goes under "", not `undefined`. So looking up `undefined`, as `run()`
    // does for a run without `rStyle`, finds no node and adds no look.
    this.#nodes = new Map(all.map((style) => [style.attributes.styleId ?? "", style]));
    this.#base = {
      look: lookOf(descendants(defaults, "rPr")[0]),
      format: formatOf(descendants(defaults, "pPr")[0]),
    };
    // The default paragraph style, which applies to paragraphs that name none.
    this.#normal = all.find(
      ({ attributes }) => attributes.type === "paragraph" && /^(1|true|on)$/.test(attributes.default ?? ""),
    )?.attributes.styleId;
    this.#readLists(numbering);
  }

  /** Must be called once for each paragraph, in order, since it counts list items. */
  paragraph(properties: XmlNode | undefined): Style {
    const style = this.#style(valueIn(properties, "pStyle") ?? this.#normal);
    // Later formats win: document defaults, then the style, then the paragraph itself. An id
    // without a matching `num` finds no list, so the paragraph gets no label.
    const { list: id, ...format } = { ...this.#base.format, ...style.format, ...formatOf(properties) };
    const list = id === undefined ? undefined : this.#lists.get(id);
    // If the paragraph mark is deleted as a tracked change, the item gets no label and must not
    // advance the count, or the items after it would be numbered too high.
    if (list && !child(child(properties, "rPr"), "del"))
      format.label = nextLabel(list, format.listLevel ?? 0);
    return { look: { ...this.#base.look, ...style.look }, format };
  }

  /**
   * The character style overrides the paragraph's look, and the run's own properties override
   * both. Without properties the paragraph's look itself is returned, not a copy, so callers
   * should not change it.
   */
  run(properties: XmlNode | undefined, ofParagraph: Look): Look {
    if (!properties) return ofParagraph;
    return { ...ofParagraph, ...this.#style(valueIn(properties, "rStyle")).look, ...lookOf(properties) };
  }

  /**
   * Merges a style with its `basedOn` chain, by recursion. If A is based on B and B on A,
   * resolving A first gives B an empty base, after which A still inherits from B.
   */
  #style(id: string | undefined): Style {
    const known = this.#resolved.get(id);
    if (known) return known;
    const style: Style = { look: {}, format: {} };
    // Stored before it is complete, since styles may refer to each other in a circle.
    this.#resolved.set(id, style);
    const node = this.#nodes.get(id);
    const base = node && this.#style(valueIn(node, "basedOn"));
    const name = valueIn(node, "name") ?? id ?? "";
    // The title of a table of contents counts as no heading. Its 0, unlike `undefined`, also
    // overrides a heading level inherited from the base; an explicit `outlineLvl` overrides
    // either.
    const heading = /^toc ?heading$/i.test(name) ? 0 : headingOfStyle(name);
    style.look = { ...base?.look, ...lookOf(child(node, "rPr")) };
    style.format = {
      ...base?.format,
      ...(heading !== undefined && { heading }),
      ...formatOf(child(node, "pPr")),
    };
    return style;
  }

  #readLists(numbering: XmlNode): void {
    const kinds = childrenOf(numbering, "abstractNum");
    const byId = new Map(kinds.map((kind) => [kind.attributes.abstractNumId, kind]));
    // Lists with the same abstract definition share one `counts` array, so that one continues the
    // numbering of the other.
    const counts = new Map<XmlNode | undefined, List["counts"]>();
    for (const node of childrenOf(numbering, "num")) {
      let kind = byId.get(valueIn(node, "abstractNumId"));
      const linked = valueIn(kind, "numStyleLink");
      // A definition with `numStyleLink` stands for the one whose `styleLink` has the same name.
      // If there is none, it is used as it is.
      if (linked) kind = kinds.find((each) => valueIn(each, "styleLink") === linked) ?? kind;
      const list: List = { levels: [], counts: counts.get(kind) ?? [], restarts: new Map() };
      counts.set(kind, list.counts);
      // The levels of the definition come first, so that those inside the `lvlOverride` elements
      // of this list replace them.
      for (const level of [...childrenOf(kind, "lvl"), ...descendants(node, "lvl")]) {
        // The mask keeps the index between 0 and 15, so a huge level can't blow up the array. A
        // level that is no number becomes 0.
        list.levels[Number(level.attributes.ilvl) & 15] = levelOf(level);
      }
      for (const change of childrenOf(node, "lvlOverride")) {
        const start = valueIn(change, "startOverride");
        if (start) list.restarts.set(Number(change.attributes.ilvl), Number(start) || 0);
      }
      this.#lists.set(node.attributes.numId, list);
    }
  }
}

/**
 * Missing values get defaults here, so the numbering code needs no checks. `numFmt` may lie deeper
 * than a direct child, and the last one found counts.
 */
function levelOf(level: XmlNode): ListLevel {
  return {
    start: Number(valueIn(level, "start")) || 0,
    format: descendants(level, "numFmt").at(-1)?.attributes.val ?? "decimal",
    text: valueIn(level, "lvlText") ?? "",
    font: lookOf(child(level, "rPr")).font,
    isLegal: isOn(child(level, "isLgl")),
    neverRestarts: valueIn(level, "lvlRestart") === "0",
  };
}
