// The recognised text of a scanned page: nested zones, from the page down to words or characters.

import type { Box } from "../paged/elements";
import type { Gap } from "../paged/textLayer";
import { Cursor } from "./djvuFile";

/** In pixels from the page's lower left corner. The height is that of the line. */
export interface Word extends Box {
  text: string;
  after?: Gap;
}

interface Zone extends Box {
  kind: number;
  start: number;
  length: number;
  inner: Zone[];
}

const kinds = { page: 1, paragraph: 4, line: 5, word: 6 };
const utf8 = new TextDecoder();

export function wordsIn(bytes: Uint8Array): Word[] {
  const cursor = new Cursor(bytes);
  const text = cursor.take(cursor.number(3));
  cursor.take(1);
  if (cursor.isAtEnd) return [];
  const words: Word[] = [];
  let after: Gap | undefined;

  const add = (zone: Zone, outer?: Zone) => {
    if (zone.kind <= kinds.paragraph) after = "paragraph";
    else if (zone.kind === kinds.line && after !== "paragraph")
      after = outer?.kind === kinds.paragraph ? "line" : undefined;
    if (zone.kind < kinds.word && zone.inner.length) {
      for (const inner of zone.inner) add(inner, zone);
      return;
    }
    const line = outer?.kind === kinds.line ? outer : undefined;
    const whole = utf8.decode(text.subarray(zone.start, zone.start + zone.length));
    // A zone without inner zones may contain several lines.
    const rows = whole.split("\n").flatMap((row) => row.replace(/[\p{Cc}\s]+/gu, " ").trim() || []);
    const { y, height } = line && line.height < 3 * zone.height ? line : zone;
    for (const [i, row] of rows.entries()) {
      const share = height / rows.length;
      words.push({
        text: row,
        x: zone.x,
        y: y + height - (i + 1) * share,
        width: zone.width,
        height: share,
        after,
      });
      after = line ? "blank" : undefined;
    }
  };
  add(readZone(cursor, 0));
  return words;
}

/** A zone's position is relative to the previous one or, for the first, to the enclosing zone. */
function readZone(cursor: Cursor, depth: number, outer?: Zone, before?: Zone): Zone {
  const signed = () => cursor.number(2) - 0x8000;
  const zone: Zone = {
    kind: cursor.number(1),
    x: signed(),
    y: signed(),
    width: signed(),
    height: signed(),
    start: signed(),
    length: cursor.number(3),
    inner: [],
  };
  if (before) {
    const isBelow = [kinds.page, kinds.paragraph, kinds.line].includes(zone.kind);
    zone.x += before.x + (isBelow ? 0 : before.width);
    zone.y = before.y + (isBelow ? -zone.y - zone.height : zone.y);
    zone.start += before.start + before.length;
  } else if (outer) {
    zone.x += outer.x;
    zone.y = outer.y + outer.height - zone.y - zone.height;
    zone.start += outer.start;
  }
  for (let left = cursor.number(3); left > 0 && !cursor.isAtEnd && depth < 10; left--)
    zone.inner.push(readZone(cursor, depth + 1, zone, zone.inner[zone.inner.length - 1]));
  return zone;
}
