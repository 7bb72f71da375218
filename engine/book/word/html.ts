// Converts a document to HTML. Structure and emphasis are kept, while fonts, sizes and margins are the
// user's. The app's style sheet gives every span the body font size, so text runs are in custom elements. All
// text from the file is escaped here.

import { claim } from "../memory";
import { findHeadings, usual } from "./headings";
import { linedUp } from "./lines";
import {
  type Block,
  type EmbeddedFont,
  type Inline,
  type Look,
  type Paragraph,
  type Picture,
  paragraphsIn,
  type Row,
  textOf,
  type WordDocument,
} from "./model";
import { formatNumber } from "./numbering";
import { gridOf } from "./tables";

/**
 * The metadata is passed through from the document unchanged; everything else is gathered while
 * the HTML is written.
 */
export interface WordPage extends Pick<WordDocument, "metadata"> {
  html: string;
  /** Available at the paths "/pictures/0" and "/fonts/0", and so on. */
  pictures: Picture[];
  /**
   * The complete list, including fonts that no text uses, because the number in a font's path is
   * its position here. Leaving one out would shift the paths after it.
   */
  fonts: EmbeddedFont[];
  /** Whether the document begins with a large picture. */
  hasCover: boolean;
}

const sheet = `
p{margin:0.6em 0}
.item{margin:0.3em 0;text-indent:0 !important}
word-label{display:inline-block;box-sizing:border-box;min-width:1.6em;margin-inline-start:-1.6em;text-indent:0;padding-inline-end:0.2em}
word-label[data-sign]::before{content:attr(data-sign)}
.code{white-space:pre-wrap;margin:0;tab-size:4}
body table{border-collapse:collapse;width:calc(100% - 2px) !important;margin:1em 0}
table td{border:1px solid #8886;padding:0.2em 0.35em;vertical-align:top;text-align:start}
td p{margin:0.15em 0}
.goes-on td{border-top-style:hidden}
table td table{margin:0.2em 0}
.wide td p{font-size:0.8em !important}
.wider td{padding:0.1em}
.wider td p{font-size:0.62em !important}
.box{border:1px solid #8886;padding:0 0.6em;margin:0.8em 0}
.aside p{font-size:0.9em}
sup a{text-decoration:none}
math[display]{margin:0.5em 0}`;

/**
 * Each kind has its own count. The second footnote is signed "2", the second endnote "ii" and the
 * second comment "[b]".
 */
const noteSigns = {
  footnote: String,
  endnote: (number: number) => formatNumber(number, "lowerRoman"),
  comment: (number: number) => `[${formatNumber(number, "lowerLetter")}]`,
};

/**
 * The global flag lets `match` count every letter. Use it with `match` or `search`; `test` would
 * keep a position between calls and give changing results.
 */
const rtlLetters = /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc]/g;
const monospace = /courier|consolas|console|\bmono\b|menlo|monaco/i;

/** XML allows no control characters, not even escaped. */
export function escapeXml(text: string): string {
  // Both steps replace in a single pass, so the ampersand of a new "&#60;" is not escaped again.
  // Tabs and line feeds stay, while carriage returns are dropped with the other control
  // characters.
  return text
    .replace(/(?![\t\n])[\p{Cc}\ufffc]/gu, "")
    .replace(/[&<>"]/g, (sign) => `&#${sign.charCodeAt(0)};`);
}

export function pageOf(document: WordDocument): WordPage {
  // This sets `heading` on the paragraphs themselves, so it must run before the writer reads them.
  findHeadings(document.body);
  return new Writer(document).page();
}

/**
 * Holds the state of one conversion. Writing a block also collects its pictures, notes and fonts,
 * so the order in which blocks are written matters, and a second call of `page` would add to the
 * lists of the first.
 */
class Writer {
  readonly #pictures: Picture[] = [];
  /**
   * A note's position here is the number in its id. References add to the list while text is
   * written, and `#noteList` reads it afterwards.
   */
  readonly #notes: { id: string; sign: string; blocks: Block[] }[] = [];
  readonly #noteCounts = { footnote: 0, endnote: 0, comment: 0 };
  readonly #families: string[];
  readonly #usedFamilies = new Set<string>();
  readonly #usual: Look;
  readonly #isRtl: boolean;
  /**
   * Length of the text in the paragraphs written so far, by which `#picture` judges whether a
   * picture is at the beginning.
   */
  #letters = 0;
  #hasCover = false;

  constructor(readonly document: WordDocument) {
    const all = [...paragraphsIn(document.body)];
    this.#usual = { size: usual(all, "size"), font: usual(all, "font"), color: usual(all, "color") };
    this.#isRtl = isMostlyRtl(all.map(textOf).join(""));
    this.#families = (document.fonts ?? []).map(({ family }) => family);
  }

  page(): WordPage {
    const { body, margins, metadata, fonts = [] } = this.document;
    // The operands are evaluated from left to right. The body has to come first, since writing it
    // fills the list of notes that `#noteList` then prints.
    const content = this.#blocks(body) + aside(this.#noteList()) + aside(this.#blocks(worthShowing(margins)));
    // This call also records the usual font as used, so it must precede the test of the used
    // families below.
    const family = this.#family(this.#usual.font);
    // Files embed megabytes of fonts that are not used by any text.
    const faces = fonts.map(({ family, bold, italic }, i) =>
      this.#usedFamilies.has(family)
        ? `@font-face{font-family:${this.#family(family)};src:url(/fonts/${i});font-weight:${bold ? 700 : 400};font-style:${italic ? "italic" : "normal"}}`
        : "",
    );
    const css = sheet + faces.join("") + (family ? `body{font-family:${family},serif}` : "");
    const dir = this.#isRtl ? ' dir="rtl"' : "";
    const html = `<!doctype html><html${dir}><head><style>${css}</style></head><body${dir}>${content}`;
    return { html, pictures: this.#pictures, fonts, metadata, hasCover: this.#hasCover };
  }

  /** Embedded fonts are renamed, so that their names need no escaping. */
  #family(font = ""): string {
    this.#usedFamilies.add(font);
    // The first position counts, so the regular and bold faces of a family share one name. With
    // the families A, A, B, the names are embedded0, embedded0 and embedded2.
    return this.#families.includes(font) ? `embedded${this.#families.indexOf(font)}` : "";
  }

  #noteList(): string {
    let html = "";
    // The list may grow during the loop, since notes may have notes.
    for (const { id, sign, blocks } of this.#notes) {
      const back = `<a href="#to-${id}">${sign}</a> `;
      const text = this.#blocks(blocks);
      // The first ">" ends the opening tag of the paragraph, so the link back lands inside it, on
      // the same line as the note's text. Before a heading or table, it stands on its own.
      const linked = text.startsWith("<p") ? text.replace(">", `>${back}`) : back + text;
      html += `<div id="${id}" role="doc-footnote">${linked}</div>`;
    }
    return html;
  }

  #blocks(blocks: Block[]): string {
    return blocks
      .map((block) => {
        if (block.kind === "paragraph") return this.#paragraph(block);
        if (block.kind === "table") return this.#table(block.rows);
        if (block.kind === "page") return `<word-page data-path="${escapeXml(block.path)}"></word-page>`;
        const inner = this.#blocks(block.blocks);
        // A box without a paragraph or heading, for example one with nothing but anchors, gets no
        // frame, as that would be an empty rectangle.
        return /<(p|h\d)\b/.test(inner) ? `<div class="box">${inner}</div>\n` : inner;
      })
      .join("");
  }

  #table(all: Row[]): string {
    // Rows must be split before the grid is made, because `rows[i]` is paired with `cells[i]`
    // below.
    const rows = linedUp(all);
    const { widths, cells } = gridOf(rows);
    const most = cells.reduce((count, row) => Math.max(count, row.length), 0);
    // On a phone, a narrow column would have room for one character a line. So the
    // differences between the widths are reduced.
    const evened = widths.map(Math.sqrt);
    const sum = evened.reduce((a, b) => a + b);
    // Widths of 100 and 900 have the roots 10 and 30, so the columns get 25% and 75% instead of
    // 10% and 90%.
    const columns = evened.map((width) => `<col style="width:${((100 * width) / sum).toFixed(1)}%">`);
    const lines = cells.map((row, i) => {
      const own = row.map(({ cell, columns, rows }) => {
        const spans = (columns > 1 ? ` colspan="${columns}"` : "") + (rows > 1 ? ` rowspan="${rows}"` : "");
        return `<td${spans}${styleOf([tint(cell.fill, "38")])}>${this.#blocks(cell.blocks)}</td>`;
      });
      return `<tr${rows[i]?.goesOn ? ' class="goes-on"' : ""}>${own.join("")}</tr>`;
    });
    const kind = most > 6 ? ' class="wider"' : most > 3 ? ' class="wide"' : "";
    return `<table${kind}${rows[0]?.isRtl ? ' dir="rtl"' : ""}>${columns.join("")}${lines.join("")}</table>\n`;
  }

  #paragraph(paragraph: Paragraph): string {
    const { inlines, heading, indent = 0, listLevel = 0 } = paragraph;
    const text = textOf(paragraph);
    // Empty paragraphs only create space, which the style sheet does here.
    if (
      !text.trim() &&
      inlines.every(({ kind }) => kind === "text" || kind === "break" || kind === "anchor")
    ) {
      // Anchors survive even in an empty paragraph, since links may lead to them.
      const anchors = this.#inlines(
        inlines.filter(({ kind }) => kind === "anchor"),
        paragraph,
      );
      return paragraph.isGap ? `<p>${anchors}<br></p>` : anchors;
    }
    // A paragraph marked as right-to-left still needs at least one such letter. Without any
    // letters, as in a line of figures, the document's direction applies.
    const isRtl = /\p{L}/u.test(text)
      ? isMostlyRtl(text) || (paragraph.isRtl && text.search(rtlLetters) >= 0)
      : this.#isRtl;
    const dir = Boolean(isRtl) === this.#isRtl ? "" : ` dir="${isRtl ? "rtl" : "ltr"}"`;
    // In right-to-left text, formats and programs disagree on which side "end" is.
    const align = paragraph.align === "end" && isRtl ? undefined : paragraph.align;
    const alignment = align && `text-align:${align}`;
    const label = escapeXml(paragraph.label?.trim() ?? "");
    // "1." and "a)" are numbers, "•" is a bullet. A lone "o" is a bullet too, although it is a
    // letter.
    const isNumber = /[\p{L}\p{N}]/u.test(label) && label !== "o";
    const content = this.#inlines(inlines, paragraph);
    // Added after the content is written, so a picture is not judged by the text of its own
    // paragraph.
    this.#letters += text.length;
    claim(content.length * 4);
    if (heading && text.trim()) {
      const tag = `h${Math.min(heading, 6)}`;
      return `<${tag}${dir}${styleOf([alignment])}>${isNumber ? `${label} ` : ""}${content}</${tag}>\n`;
    }
    // In a document that is mostly monospaced, the font says nothing about code, so no paragraph
    // is marked.
    const isCode =
      !monospace.test(this.#usual.font ?? "") && monospace.test(usual([paragraph], "font") ?? "");
    // A list item at level 2 gets 1.6 + 2.2 = 3.8em, and levels above 5 go no deeper. Other text
    // gets 0.75em for each full 360 twips, up to 3em: an indent of 1000 gives 1.5em.
    const steps = label ? 1.6 + Math.min(listLevel, 5) * 1.1 : Math.min(3, Math.floor(indent / 360) * 0.75);
    const inset = !align && steps > 0 && `margin-inline-start:${steps.toFixed(2)}em`;
    const attributes = dir + styleOf([alignment, inset]);
    const end = paragraph.isUnended ? "</p>" : "</p>\n";
    if (!label) return `<p${isCode ? ' class="code"' : ""}${attributes}>${content}${end}`;
    // Numbers are real text, so that they can be found and read aloud; bullets are not.
    const mark = isNumber
      ? `<word-label>${label}&#160;</word-label>`
      : `<word-label data-sign="${label === "o" ? "◦" : label}"></word-label>`;
    // The label is pulled into the inset by a negative margin, and aligned paragraphs have no
    // inset. There, a number becomes part of the text and a bullet is dropped.
    return `<p class="item"${attributes}>${align && isNumber ? `${label} ` : align ? "" : mark}${content}${end}`;
  }

  #inlines(inlines: Inline[], paragraph: Paragraph): string {
    // Programs split text into many runs without visible reason. Runs with the same formatting are joined.
    let [html, link, open, close] = ["", "", "", ""];
    for (const inline of inlines) {
      // Notes are excluded because they write a link of their own, and links can't be nested. With
      // any other kind of address, the content is kept without a link.
      const leadsOn = !("blocks" in inline) && /^(#|https?:|mailto:|ftp:)/i.test(inline.link ?? "");
      const next = leadsOn ? `<a href="${escapeXml(inline.link ?? "")}">` : "";
      const tags = inline.kind === "text" ? this.#tags(inline.look, paragraph, leadsOn) : (["", ""] as const);
      // Formatting is closed before the link around it, so that the elements stay properly nested.
      // If only the formatting changes, the link stays open.
      if (next !== link) html += close + (link && "</a>") + next + tags[0];
      else if (tags[0] !== open) html += close + tags[0];
      [link, open, close] = [next, ...tags];
      html += this.#inline(inline);
    }
    html += close + (link && "</a>");
    // Leading tabs are dropped and other groups of tabs become one wide space. Monospaced
    // paragraphs keep theirs, as tabs align their columns.
    return monospace.test(usual([paragraph], "font") ?? "")
      ? html
      : html.replace(/^\t+/, "").replace(/\t+/g, " \u2002");
  }

  #inline(inline: Inline): string {
    switch (inline.kind) {
      case "text":
        return escapeXml(inline.text);
      case "break":
        return "<br>";
      case "anchor":
        return `<word-place id="${escapeXml(inline.name)}"></word-place>`;
      case "ruby":
        return `<ruby>${escapeXml(inline.base)}<rt>${escapeXml(inline.reading)}</rt></ruby>`;
      case "formula":
        // This is inserted as markup, without escaping.
        return inline.mathMl;
      case "picture":
        return this.#picture(inline.picture);
      case "footnote":
      case "endnote":
      case "comment": {
        // Ids count all kinds together, signs count each kind alone. A footnote, a comment and a
        // footnote become note-0 "1", note-1 "[a]" and note-2 "2".
        const id = `note-${this.#notes.length}`;
        const sign = noteSigns[inline.kind](++this.#noteCounts[inline.kind]);
        this.#notes.push({ id, sign, blocks: inline.blocks });
        return `<sup><a id="to-${id}" href="#${id}" role="doc-noteref">${sign}</a></sup>`;
      }
    }
  }

  #picture(picture: Picture): string {
    const [width, height] = [Math.round(picture.width / 15), Math.round(picture.height / 15)];
    // The first picture alone decides, so this must run before it is added to the list. 6000 by
    // 9000 twips are 400 by 600 pixels and can be a cover; the same picture on its side can't.
    if (!this.#pictures.length)
      this.#hasCover = this.#letters < 200 && width >= 200 && height >= Math.max(250, width);
    const size = width > 0 && height > 0 ? ` width="${width}" height="${height}"` : "";
    const address = `/pictures/${this.#pictures.push(picture) - 1}`;
    return `<img src="${address}" alt="${escapeXml(picture.description ?? "")}"${size}>`;
  }

  #tags(look: Look, { heading }: Paragraph, isLink: boolean): [string, string] {
    const tags = [
      look.bold && !heading && "b",
      look.italic && "i",
      look.underline && !isLink && "u",
      look.strike && "s",
      look.shift,
    ].filter(Boolean);
    // If the usual size is 20, a run of 28 gets 1.4em and one of 36 is limited to 1.5em. Smaller
    // text is not reduced, and runs in headings keep the heading's size.
    const scale = heading || !look.size || !this.#usual.size ? 1 : look.size / this.#usual.size;
    const family = this.#family(look.font) || (monospace.test(look.font ?? "") && "monospace");
    const style = styleOf([
      look.color !== this.#usual.color && !isLink && isInk(look.color) && `color:#${look.color}`,
      tint(look.highlight, "66"),
      look.caps && "text-transform:uppercase",
      look.smallCaps && "font-variant:small-caps",
      look.font !== this.#usual.font && family && `font-family:${family}`,
      scale >= 1.3
        ? `font-size:${Math.min(scale, 1.5).toFixed(1)}em`
        : family === "monospace" && look.font !== this.#usual.font && "font-size:0.88em",
    ]);
    const open = tags.map((tag) => `<${tag}>`).join("");
    const close = tags
      .map((tag) => `</${tag}>`)
      .reverse()
      .join("");
    return style ? [`<word-run${style}>${open}`, `${close}</word-run>`] : [open, close];
  }
}

function aside(html: string): string {
  return html && `<hr><div class="aside">${html}</div>`;
}

/** Headers and footers, each once: a letterhead contains information that the body lacks. */
function worthShowing(margins: Block[]): Paragraph[] {
  // A repeated line replaces the earlier one but keeps its place in the order.
  const byContent = new Map<string, Paragraph>();
  for (const line of paragraphsIn(margins)) {
    const text = textOf(line).trim();
    const pictures = line.inlines.flatMap((inline) => (inline.kind === "picture" ? [inline.picture] : []));
    // Short lines such as "Page 12", with four letters, are left out unless they have a large
    // picture.
    const isLong = text.replace(/\P{L}/gu, "").length > 7;
    if (isLong || pictures.some(isLarge))
      byContent.set([text, ...pictures.map(nameOf)].join("\n"), { ...line, heading: 0, align: undefined });
  }
  return [...byContent.values()];
}

/** Smaller pictures are lines and ornaments. */
function isLarge({ width, height }: Picture): boolean {
  // In twips, so this is 30 by 20 pixels.
  return width >= 450 && height >= 300;
}

/** Files contain the same picture once for each type of header. */
function nameOf({ source }: Picture): string {
  // The length and the last 32 bytes tell pictures apart without turning all their data into text.
  return typeof source === "string" ? source : `${source.length} ${source.subarray(-32)}`;
}

function isMostlyRtl(text: string): boolean {
  const count = text.match(rtlLetters)?.length ?? 0;
  return count > 0 && count * 2 > text.replace(/\P{L}+/gu, "").length;
}

/**
 * The result starts with a space, so it can directly follow a tag name, and is empty without
 * declarations. Nothing is escaped here, so callers must pass values that they have built or
 * checked.
 */
function styleOf(declarations: (string | false | undefined)[]): string {
  const style = declarations.filter(Boolean).join(";");
  return style && ` style="${style}"`;
}

/**
 * Anything but six hexadecimal digits gives an empty list. `isInk` and `tint` are then false, so a
 * malformed colour doesn't reach the HTML.
 */
function channelsOf(color = ""): number[] {
  return /^[\da-f]{6}$/i.test(color)
    ? [0, 2, 4].map((at) => Number.parseInt(color.slice(at, at + 2), 16))
    : [];
}

/**
 * Black, white and grey are replaced by the theme's text colour, and so are colours too pale to
 * be readable without their background.
 */
function isInk(color?: string): boolean {
  // Red, ff0000, has a spread of 255 and a brightness of 76.5, so it is kept. Yellow, ffff00, has
  // a brightness of 229.5 and is replaced.
  const [red = 0, green = 0, blue = 0] = channelsOf(color);
  return (
    Math.max(red, green, blue) - Math.min(red, green, blue) > 40 && 0.3 * red + 0.6 * green + 0.1 * blue < 180
  );
}

/** A translucent background, so that text is readable in any theme. */
function tint(color: string | undefined, opacity: string): string | false {
  // Backgrounds that are almost white, with all channels at 250 or more, are left out. The opacity
  // is appended as the last two digits of the colour.
  return channelsOf(color).some((channel) => channel < 250) && `background-color:#${color}${opacity}`;
}
