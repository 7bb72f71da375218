// PPT of PowerPoint 95. Its records are undocumented, so only the texts and their positions are read, without drawings.

import { codePageOfCharset, decodeCodePage } from "../office/codePages";
import type { ArtRecord } from "../office/officeArt";
import { soundSize } from "../paged/pagedBook";
import { black, type Color, type Paragraph, pixelsOfPoints, type Shape, solid, white } from "../slides/slide";
import type { Presentation } from "../slides/slideBook";
import { dataOf, Fields, longAt, type Maybe, pixels, shortAt, types } from "./records";
import { rgb, textColor } from "./text";

/**
 * Record types that differ from those in records.ts. The number 4003, for instance, has another
 * meaning there, so the two tables cannot be merged.
 */
const old = {
  slides: 2000,
  array: 2030,
  scheme: 2031,
  notes: 1008,
  textBox: 4002,
  textFacts: 4003,
  text: 4064,
};
/**
 * Records of one type are told apart by their instance: the letters, paragraphs and characters of
 * a text are all of type `old.array`.
 */
const instances = { slides: 10, letters: 47, paragraphs: 48, text: 53 };
/**
 * A record starts with four 32-bit values: type, version, length and instance.
 */
const headSize = 16;

/** All records of a type, except those of speaker notes. */
function find(bytes: Uint8Array, wanted: number, depth = 0): ArtRecord[] {
  const found: ArtRecord[] = [];
  for (const fields = new Fields(bytes); fields.at + headSize <= bytes.length; ) {
    // The length is made unsigned, because a negative one would move `fields.at` backwards and the
    // loop might not end.
    const [type, version, length, instance] = [
      fields.long(),
      fields.long(),
      fields.long() >>> 0,
      fields.long(),
    ];
    // The data is a view, not a copy, and `subarray` cuts an overlong record at the end of its
    // parent.
    const record = {
      type,
      instance,
      isContainer: version === 0xffff,
      data: bytes.subarray(fields.at, fields.at + length),
    };
    // A record that matches is not searched itself, so a nested one of the same type is not found.
    // The depth limit keeps damaged files from exhausting the stack.
    if (type === wanted) found.push(record);
    else if (record.isContainer && type !== old.notes && depth < 20)
      found.push(...find(record.data, wanted, depth + 1));
    fields.at += length;
  }
  return found;
}

/**
 * Takes the first match at any depth. A missing parent counts as empty, so calls can be chained
 * without checks.
 */
const one = (parent: Maybe, type: number, instance?: number): Maybe =>
  find(dataOf(parent), type).find((record) => instance === undefined || record.instance === instance);

/** Each entry consists of a length and a record with the format. */
function runsIn(array: Maybe): { end: number; format: Maybe }[] {
  const runs = [];
  for (let at = 0, end = 0; array && at + 4 + headSize <= array.data.length; ) {
    // The lengths are added up, so that lengths of 5 and 3 give the ends 5 and 8. A run thus
    // covers the bytes from the previous end up to its own.
    end += longAt(array, at);
    runs.push({ end, format: { ...array, data: array.data.subarray(at + 4 + headSize) } });
    // The record's own length stands 12 bytes into the entry: after the 4-byte run length and the
    // type and version of the record.
    at += 4 + headSize + (longAt(array, at + 12) >>> 0);
  }
  return runs;
}

export function readPpt95(stream: Uint8Array): Omit<Presentation, "metadata"> {
  const [facts] = find(stream, types.documentFacts);
  const size = soundSize(pixels(longAt(facts)), pixels(longAt(facts, 4)));
  const slides = find(
    dataOf(find(stream, old.slides).find(({ instance }) => instance === instances.slides)),
    types.slide,
  );
  // Each is a Windows LOGFONT structure.
  const fonts = find(stream, types.font).map(({ data }) => ({
    name: decodeCodePage(data.subarray(28, 60), 1252).split("\0")[0] ?? "",
    codePage: codePageOfCharset(data[23] ?? 0) ?? 1252,
  }));

  function paragraphsIn(box: ArtRecord, scheme: Color[]): Paragraph[] {
    // Without a text record `bytes` is empty, and the box has no paragraphs.
    const text = one(box, old.text);
    const bytes = dataOf(one(text, old.array, instances.text));
    const [letters = [], formats = []] = [instances.letters, instances.paragraphs].map((kind) =>
      runsIn(one(text, old.array, kind)),
    );
    const paragraphs: Paragraph[] = [];
    // Paragraphs end at byte 13, which `end + 1` skips. The bytes 97, 98, 13, 99 give the ranges
    // 0–2 and 3–4, while a final 13 adds no empty paragraph.
    for (let start = 0, end = 0; start < bytes.length; start = end + 1) {
      end = bytes.includes(13, start) ? bytes.indexOf(13, start) : bytes.length;
      // A paragraph from 0 to 10 with letter runs ending at 4 and 12 starts runs at 0 and 4. The
      // first start is kept even for an empty paragraph.
      const starts = [start, ...letters.map((run) => run.end).filter((cut) => cut > start && cut < end)];
      const runs = starts.map((from, i) => {
        const format = letters.find((run) => run.end > from)?.format;
        const font = fonts[shortAt(format)];
        // Run ends count bytes, so the text is cut before it is decoded, each piece in the code
        // page of its font.
        return {
          text: decodeCodePage(bytes.subarray(from, starts[i + 1] ?? end), font?.codePage ?? 1252).replaceAll(
            "\v",
            "\n",
          ),
          font: font?.name ?? "",
          size: pixelsOfPoints(shortAt(format, 4) || 18),
          isBold: Boolean(shortAt(format, 8) & 1),
          isItalic: Boolean(shortAt(format, 8) & 2),
          color: textColor(longAt(format, 10), scheme) ?? scheme[1] ?? black,
        };
      });
      const format = formats.find((run) => run.end > start)?.format;
      const hasBullet = shortAt(format) & 1;
      const level = Math.max(0, Math.min(4, shortAt(format, 28)));
      // At level 2 with a bullet, the margin is 84 + 36 = 120 and the indent −36, so the bullet
      // stands at 84 and the text at 120.
      paragraphs.push({
        runs,
        margin: 42 * level + (hasBullet ? 36 : 0),
        indent: hasBullet ? -36 : 0,
        before: { lines: Math.max(0, longAt(format, 36)) / 120 },
        bullet: hasBullet ? { mark: level % 2 ? "–" : "•" } : undefined,
      });
    }
    return paragraphs;
  }

  // Missing facts read as 0, so a box without them counts as a title too.
  const isTitle = (box: ArtRecord) => [0, 6].includes(longAt(one(box, old.textFacts)));
  // Only the text is used here, so an empty colour scheme will do.
  const titleOf = (slide: ArtRecord) => {
    const box = find(slide.data, old.textBox).find(isTitle);
    return box
      ? paragraphsIn(box, [])
          .map(({ runs }) => runs.map(({ text }) => text).join(""))
          .join(" ")
      : "";
  };

  return {
    size,
    titles: slides.map(titleOf),
    picture: async () => null,
    slide: async (index) => {
      const colors = one(slides[index], old.scheme);
      // The eight colours follow a 4-byte value. Without a scheme record the list stays empty, and
      // the background falls back to white.
      const scheme = colors ? Array.from({ length: 8 }, (_, i) => rgb(longAt(colors, 4 + 4 * i))) : [];
      const items = find(dataOf(slides[index]), old.textBox).map((box): Shape => {
        // Coordinates are relative to the centre of the slide.
        const [left = 0, top = 0, right = 0, bottom = 0] = [20, 24, 28, 32].map((at) =>
          pixels(longAt(one(box, old.textFacts), at)),
        );
        // On a slide 960 pixels wide, a stored left of −1728 is −288 pixels, which gives x = 192.
        const frame = {
          x: left + size.width / 2,
          y: top + size.height / 2,
          width: right - left,
          height: bottom - top,
        };
        return {
          frame,
          text: {
            paragraphs: paragraphsIn(box, scheme),
            insets: [0, 0, -4],
            anchor: isTitle(box) ? "middle" : "top",
          },
        };
      });
      return { background: solid(scheme[0] ?? white), items };
    },
  };
}
