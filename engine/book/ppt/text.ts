// Reads a text from its records: the characters, followed by the formats, fields and links.

import type { ArtRecord } from "../office/officeArt";
import {
  type Bullet,
  black,
  type Color,
  type Paragraph,
  pixelsOfPoints,
  type Run,
  type Spacing,
} from "../slides/slide";
import { type Format, marginsIn, numberingsIn, stretchesIn } from "./formats";
import { first, longAt, type Maybe, pixels, types, wideText } from "./records";
import type { Setting } from "./setting";

const alignments = ["left", "center", "right", "justify", "justify"];
/**
 * Index of the link colour in the scheme.
 */
const linkColor = 6;

export function lettersIn(records: ArtRecord[]): string {
  const record = records.find(({ type }) => type === types.wideText || type === types.narrowText);
  // One-byte text contains the low bytes of UTF-16, and is not in a code page.
  return wideText(
    record?.type === types.narrowText ? new Uint8Array(Uint16Array.from(record.data).buffer) : record?.data,
  );
}

export function rgb(value: number): Color {
  // Red is in the lowest byte, so 0xff8000 gives 0, 128, 255. The highest byte is ignored, which
  // lets callers leave their markers in it.
  return [value & 255, (value >> 8) & 255, (value >> 16) & 255, 1];
}

/** The highest byte is an index in the colour scheme, or a marker for an RGB colour in the other three bytes. */
export function textColor(value: number | undefined, scheme: Color[]): Color | undefined {
  // The value is signed, so the unsigned shift is needed to recognise 0xfe. An index outside the
  // scheme gives undefined, and callers then use their own fallback.
  return value === undefined ? undefined : value >>> 24 === 0xfe ? rgb(value) : scheme[value >>> 24];
}

/**
 * Negative values are lengths and others percentages of a line: −96 is 16 pixels, 120 is 1.2
 * lines.
 */
const spacingOf = (value?: number): Spacing | undefined =>
  value === undefined ? undefined : value < 0 ? { length: pixels(-value) } : { lines: value / 100 };

export function paragraphsIn(records: ArtRecord[], numbering: Maybe, setting: Setting): Paragraph[] {
  const find = (wanted: number) => records.find(({ type }) => type === wanted);
  const text = lettersIn(records);
  const kind = longAt(find(types.textHeader));
  const { paragraphs, letters } = stretchesIn(find(types.textFormats), text.length);
  const margins = marginsIn(find(types.ruler));
  const numberings = numberingsIn(numbering);
  // Maps the position of each field's character to the text that replaces it.
  const fields = new Map(
    records
      .filter(({ type }) => setting.fields.has(type))
      .map((field) => [longAt(field), setting.fields.get(field.type)]),
  );
  // A link's target is in the record just before its range, so the records must stay in file
  // order.
  const links = records.flatMap((record, i) =>
    record.type === types.linkRange
      ? {
          start: longAt(record),
          end: longAt(record, 4),
          href: setting.hrefOf(first(records[i - 1], types.action)),
        }
      : [],
  );
  // All positions where a run may have to start. A field takes up one character, so it is cut on
  // both sides.
  const cuts = [
    ...letters.map(({ end }) => end),
    ...links.flatMap(({ start, end }) => [start, end]),
    ...[...fields.keys()].flatMap((at) => [at, at + 1]),
  ];
  const lettersAt = (at: number) => letters.find(({ end }) => end > at)?.format ?? {};

  let next = 0;
  return text.split("\r").map((line) => {
    const [start, end] = [next, next + line.length];
    // Skips the "\r" that `split` removed, keeping positions in step with the whole text. Lines
    // must therefore be handled in order.
    next = end + 1;
    const { level = 0, format = {} } = paragraphs.find((stretch) => stretch.end > start) ?? {};
    // The nearest source comes first: the paragraph's format, then the ruler's margins, then the
    // masters. `value` puts a run's own format before them all, and a stored 0 counts, so text can
    // switch off its master's bold.
    const sources = [format, margins[level] ?? {}, ...setting.formatsFor(kind, level)];
    const value = (name: keyof Format, own: Format = {}) =>
      [own, ...sources].find((each) => each[name] !== undefined)?.[name];
    // Formats, links and fields may cut at the same place, hence the set. For a line from 10 to
    // 20, the cuts 5, 14, 14 and 20 give the starts 10 and 14. An empty line still gets one run,
    // which carries its size.
    const starts = [...new Set([start, ...cuts.filter((cut) => cut > start && cut < end)])].sort(
      (a, b) => a - b,
    );
    const runs = starts.map((from, i): Run => {
      const own = lettersAt(from);
      // A run that starts at a field holds just its one character, so replacing the whole run
      // loses no other text.
      const part = fields.get(from) ?? text.slice(from, starts[i + 1] ?? end).replaceAll("\v", "\n");
      const href = links.find((link) => link.start <= from && from < link.end)?.href;
      // Characters in this private range belong to symbol fonts; if no such font is found, the
      // normal one is used.
      const symbols = /[\uf020-\uf0ff]/.test(part)
        ? setting.fonts[value("symbolFont", own) ?? -1]
        : undefined;
      return {
        text: part,
        size: pixelsOfPoints(value("size", own) ?? 18),
        color:
          (href ? setting.scheme[linkColor] : textColor(value("color", own), setting.scheme)) ??
          setting.scheme[1] ??
          black,
        font: symbols ?? setting.fonts[value("font", own) ?? 0] ?? "",
        isBold: value("bold", own) === 1,
        isItalic: value("italic", own) === 1,
        isUnderlined: value("underline", own) === 1,
        raise: (value("raise", own) ?? 0) / 100,
        href,
      };
    });
    // Only sizes from 25 to 400 are percentages: 80 gives a scale of 0.8, while others leave the
    // scale undefined.
    const size = value("hasBulletSize") ? (value("bulletSize") ?? 0) : 0;
    // The numbering is spread last so that it overrides the plain bullet. Its index is in bits 10
    // to 13 of the first letter's style: 0x800 selects entry 2.
    const bullet: Bullet = {
      mark: String.fromCharCode(value("bulletSign") || 0x2022),
      font: value("hasBulletFont") ? setting.fonts[value("bulletFont") ?? -1] : undefined,
      color: value("hasBulletColor") ? textColor(value("bulletColor"), setting.scheme) : undefined,
      scale: size >= 25 && size <= 400 ? size / 100 : undefined,
      ...numberings[((lettersAt(start).style ?? 0) >> 10) & 15],
    };
    // `firstMargin` is measured from the edge of the text, but the indent from the margin: 216 and
    // 0 give a margin of 36 and an indent of −36.
    const margin = pixels(value("margin") ?? 0);
    // A line spacing of 0 counts as missing, whereas 0 before or after a paragraph is kept.
    return {
      runs,
      level,
      align: alignments[value("align") ?? 0],
      isRtl: value("direction") === 1,
      margin,
      indent: pixels(value("firstMargin") ?? 0) - margin,
      lineSpacing: spacingOf(value("lineSpacing") || undefined),
      before: spacingOf(value("before")),
      after: spacingOf(value("after")),
      bullet: value("hasBullet") ? bullet : undefined,
    };
  });
}
