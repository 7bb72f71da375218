// The lists of a DOC. Paragraphs refer to a list override (LFO), counted from 1, which may replace some of the levels
// (LVLF) of a list (LSTF).

import { decodeCodePage } from "../office/codePages";
import { formatOfCode, type List, type ListLevel, withPlaceholders } from "../word/numbering";
import { changesIn } from "./changes";
import type { Formats } from "./formats";
import { i32, u8, u16, type WordFile } from "./wordFile";

/**
 * Two tables are read one after the other through the shared `table` and `at`. The list records
 * have a fixed size and their levels follow them all, so the levels must be read in list order.
 */
export function listsOf(file: WordFile, formats: Formats): List[] {
  let table = file.table("lists", true);
  const count = Math.min(u16(table, 0), table.length / 28);
  let at = 2 + count * 28;

  // Reads the level at `at` and moves `at` past it. With 4 in byte 25, 10 in byte 24 and 3
  // characters, the formatting starts at 32, the text at 44 and the next level at 50.
  function nextLevel(): ListLevel {
    const head = table.subarray(at, at + 28);
    const look = at + 28 + u8(head, 25);
    const text = look + u8(head, 24) + 2;
    at = text + u16(table, text - 2) * 2;
    return {
      start: i32(head, 0),
      format: formatOfCode(u8(head, 4)),
      text: withPlaceholders(decodeCodePage(table.subarray(text, at), 1200)),
      font: formats.run(0, changesIn(table.subarray(look, text - 2), file.version)).font,
      isLegal: (u8(head, 5) & 4) > 0,
      neverRestarts: (u8(head, 5) & 8) > 0 && !u8(head, 26),
    };
  }

  const kinds = new Map<number, Omit<List, "restarts">>();
  for (let i = 0; i < count; i++) {
    const levels = Array.from({ length: u8(table, 2 + i * 28 + 26) & 1 ? 1 : 9 }, nextLevel);
    kinds.set(i32(table, 2 + i * 28), { levels, counts: [] });
  }

  // From here `nextLevel` reads from the second table.
  table = file.table("listUses");
  const uses = Math.max(0, Math.min(i32(table, 0), table.length >> 4));
  at = 4 + uses * 16;
  return Array.from({ length: uses }, (_, i) => {
    const kind = kinds.get(i32(table, 4 + i * 16));
    // The levels are copied, since overrides replace entries. `counts` stays the same array for
    // all uses of a list.
    const list: List = { levels: [...(kind?.levels ?? [])], counts: kind?.counts ?? [], restarts: new Map() };
    at += 4;
    for (let left = Math.min(9, u8(table, 4 + i * 16 + 12)); left > 0; left--) {
      const [start, flags] = [i32(table, at), u8(table, at + 4)];
      at += 8;
      // A replacing level directly follows its 8 bytes.
      const level = flags & 0x20 ? nextLevel() : undefined;
      if (level) list.levels[flags & 15] = level;
      if (flags & 0x10) list.restarts.set(flags & 15, level?.start ?? start);
    }
    return list;
  });
}
