// The older text format of MOBI files: a single HTML text whose links refer to byte offsets.

import type { ContentsItem } from "../book";
import { htmlDocument } from "../markup";
import type { MobiBody, MobiFile } from "./mobiFile";
import { readContents } from "./mobiIndex";

interface Part {
  start: number;
  end: number;
}

export function readMobi6(file: MobiFile): MobiBody {
  // One character for each byte, so that the offsets of the links are valid.
  const source = new TextDecoder("x-user-defined").decode(file.text);
  const parts = cutAtBreaks(source);
  // Finds the first part that ends after the position, so a position on a page left out as empty
  // leads to the next part. One behind the last part gives -1, which becomes part 0.
  const partAt = (position: number) =>
    Math.max(
      0,
      parts.findIndex(({ end }) => end > position),
    );
  // The number after "#at-" is read back below to collect the targets, and load gives its anchors
  // the same name. All three must change together.
  const hrefOf = (position: number) => `${partAt(position)}#at-${position}`;

  const contents = readContents(file, ({ values }) => values.get(1)?.[0] ?? 0, hrefOf);
  const links = [...source.matchAll(/<[^<>]+\sfilepos=["']?(\d+)/gi)].map((match) => Number(match[1]));
  const targets = new Set([...links, ...hrefsIn(contents).map((href) => Number(href.split("#at-")[1]))]);
  // The set leaves one anchor for each position. Ascending order is required because load only
  // moves forward through the text.
  const anchors = [...targets].sort((a, b) => a - b);

  const load = ({ start, end }: Part): Document => {
    let markup = "";
    let from = start;
    for (const position of anchors) {
      if (position < start || position >= end) continue;
      // Two positions inside one tag both move back to its start. The maximum keeps the cut from
      // going behind text already written, which would then appear twice.
      const at = Math.max(from, outsideTags(source, position));
      // The offsets were found in the string of single bytes, but the text comes from the bytes
      // themselves, decoded by the book's charset.
      markup += `${file.decode(file.text.subarray(from, at))}<a id="at-${position}"></a>`;
      from = at;
    }
    return fitDocument(htmlDocument(markup + file.decode(file.text.subarray(from, end))), hrefOf);
  };
  return {
    sections: parts.map((part, i) => ({
      href: String(i),
      size: part.end - part.start,
      load: async () => load(part),
    })),
    contents: contents.length
      ? contents
      : listedContents(source, parts[partAt(contentsPosition(source))], load),
  };
}

/** Splits the text at page breaks, where chapters begin, and leaves out empty pages. */
function cutAtBreaks(source: string): Part[] {
  const breaks = [...source.matchAll(/<\s*(?:mbp:)?pagebreak/gi)].map(({ index }) => index);
  // Each break ends one part and begins the next. Breaks at 100 and 250 in a text of 400 give 0 to
  // 100, 100 to 250 and 250 to 400.
  const parts = [0, ...breaks].map((start, i) => ({ start, end: breaks[i] ?? source.length }));
  const something = /<(?:img|svg)\b|>(?:\s|&nbsp;)*(?!&nbsp;)[^\s<]/i;
  return parts.filter(({ start, end }) => something.test(source.slice(start, end)));
}

function outsideTags(source: string, position: number): number {
  // An anchor within a tag would destroy it. For a tag from 10 to 20, position 15 becomes 10,
  // while 21 stays as it is.
  const opening = source.lastIndexOf("<", position - 1);
  return opening >= 0 && source.indexOf(">", opening) >= position ? opening : position;
}

function fitDocument(doc: Document, hrefOf: (position: number) => string): Document {
  for (const link of doc.querySelectorAll("a[filepos]")) {
    link.setAttribute("href", `/${hrefOf(Number(link.getAttribute("filepos")))}`);
  }
  for (const picture of doc.querySelectorAll("img[recindex]")) {
    // The conversion to a number drops leading zeros: "00003" becomes "/picture/3", the form that
    // the book's resource method expects.
    picture.setAttribute("src", `/picture/${Number(picture.getAttribute("recindex"))}`);
  }
  // In this old markup, `width` is the indent and `height` the space above the block.
  for (const block of doc.querySelectorAll<HTMLElement>("p[width], p[height], div[width], div[height]")) {
    block.style.textIndent = lengthOf(block.getAttribute("width"));
    block.style.marginTop = lengthOf(block.getAttribute("height"));
  }
  return doc;
}

function lengthOf(value: string | null): string {
  // A bare number such as "-20" needs a unit and becomes "-20px". Other values, such as "2em",
  // pass unchanged, and a missing attribute leaves the style empty.
  return value && /^-?[\d.]+$/.test(value) ? `${value}px` : (value ?? "");
}

function hrefsIn(items: ContentsItem[]): string[] {
  return items.flatMap((item) => [item.href, ...hrefsIn(item.subitems)]);
}

function contentsPosition(source: string): number {
  // The lookahead accepts the type before or after the position. Without such a reference the
  // result is -1, since 0 is a valid offset.
  const reference = source.match(/<reference\b(?=[^<>]*type=["']?toc)[^<>]*/i)?.[0];
  return Number(reference?.match(/filepos=["']?(\d+)/i)?.[1] ?? -1);
}

/** Books without a table of contents have a page that lists the chapters. */
function listedContents(
  source: string,
  page: Part | undefined,
  load: (part: Part) => Document,
): ContentsItem[] {
  if (!page || contentsPosition(source) < 0) return [];
  // The links have their href from fitDocument by now. Its leading slash is cut off, so that these
  // entries look like those of a real table of contents. Links without text are left out.
  return [...load(page).querySelectorAll("a[filepos]")].flatMap((link) => {
    const label = link.textContent?.replace(/\s+/g, " ").trim();
    return label ? [{ label, href: (link.getAttribute("href") ?? "").slice(1), subitems: [] }] : [];
  });
}
