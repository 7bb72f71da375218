// A DOC stores formatting as differences from a style: a list (grpprl) of property modifiers (sprms), each with a code
// and a value.

import { i16, u8, u16 } from "./wordFile";

export type Change = [code: number, value: Uint8Array];

/** The codes that are supported, as in Word 97. */
export const codes = {
  deleted: 0x0800,
  isFieldData: 0x0806,
  bold: 0x0835,
  italic: 0x0836,
  strike: 0x0837,
  smallCaps: 0x083a,
  caps: 0x083b,
  hidden: 0x083c,
  highlight: 0x2a0c,
  underline: 0x2a3e,
  colorIndex: 0x2a42,
  shift: 0x2a48,
  runStyle: 0x4a30,
  language: 0x4a41,
  size: 0x4a43,
  font: 0x4a4f,
  color: 0x6870,
  picture: 0x6a03,
  symbol: 0x6a09,
  oldAlign: 0x2403,
  oldListLevel: 0x240d,
  inTable: 0x2416,
  endsRow: 0x2417,
  rtl: 0x2441,
  endsInnerCell: 0x244b,
  endsInnerRow: 0x244c,
  align: 0x2461,
  listLevel: 0x260a,
  outlineLevel: 0x2640,
  list: 0x460b,
  tableProperties: 0x646b,
  moreProperties: 0x6646,
  tableDepth: 0x6649,
  oldIndent: 0x840f,
  oldFirstLine: 0x8411,
  indent: 0x845e,
  firstLine: 0x8460,
  tabs: 0xc615,
  rtlRow: 0x560b,
  cells: 0xd608,
  cellFills: 0xd612,
  joinCell: 0xd62b,
};

/** The size of the value by the three highest bits of the code; 0: given by its first byte. */
const sizes = [1, 1, 2, 4, 2, 2, 0, 3];

export function changesIn(bytes: Uint8Array, version: number): Change[] {
  if (version < 8) return oldChangesIn(bytes);
  const changes: Change[] = [];
  for (let at = 0; at + 2 < bytes.length; ) {
    const code = u16(bytes, at);
    at += 2;
    let size = sizes[code >> 13] ?? 0;
    if (code === codes.cells) {
      size = Math.max(0, u16(bytes, at) - 1);
      at += 2;
    } else if (code === codes.tabs && bytes[at] === 255) {
      const removed = 2 + u8(bytes, at + 1) * 4;
      size = removed + 1 + u8(bytes, at + removed) * 3;
    } else if (!size) size = u8(bytes, at++);
    changes.push([code, bytes.subarray(at, at + size)]);
    at += size;
  }
  return changes;
}

/** Word 6 has one-byte codes, and in all versions so do the single modifiers in the piece table. */
export const oldCodes: Record<number, number> = {
  5: codes.oldAlign,
  13: codes.oldListLevel,
  17: codes.oldIndent,
  19: codes.oldFirstLine,
  24: codes.inTable,
  25: codes.endsRow,
  65: codes.deleted,
  68: codes.picture,
  71: codes.isFieldData,
  74: codes.symbol,
  80: codes.runStyle,
  85: codes.bold,
  86: codes.italic,
  87: codes.strike,
  90: codes.smallCaps,
  91: codes.caps,
  92: codes.hidden,
  93: codes.font,
  94: codes.underline,
  97: codes.language,
  98: codes.colorIndex,
  99: codes.size,
  104: codes.shift,
  190: codes.cells,
};

/** In old versions, the code does not contain the size. Values that are not listed have one byte. */
const oldSizes: [size: number | "told", codes: number[]][] = [
  [0, [0, 52, 83]],
  [
    2,
    [
      2, 16, 17, 18, 19, 21, 22, 26, 27, 28, 30, 31, 32, 33, 34, 35, 36, 38, 39, 40, 41, 42, 43, 45, 46, 47,
      48, 49,
    ],
  ],
  [
    2,
    [
      69, 72, 80, 93, 96, 97, 99, 101, 107, 109, 110, 111, 112, 113, 114, 115, 116, 182, 183, 184, 189, 195,
      197, 198,
    ],
  ],
  [3, [73, 95]],
  [4, [20, 70, 192, 194, 196, 200]],
  [5, [193, 199]],
  [12, [187]],
  ["told", [3, 12, 15, 23, 64, 68, 74, 77, 79, 81, 82, 103, 105, 106, 108, 191]],
];
const oldSizeOf = new Map(oldSizes.flatMap(([size, listed]) => listed.map((code) => [code, size] as const)));

function oldChangesIn(bytes: Uint8Array): Change[] {
  const changes: Change[] = [];
  for (let at = 0; at < bytes.length; ) {
    const code = u8(bytes, at++);
    let size = oldSizeOf.get(code) ?? 1;
    if (code === 188 || code === 190) {
      size = Math.max(0, i16(bytes, at) - 1);
      at += 2;
    } else if (size === "told") size = u8(bytes, at++);
    changes.push([oldCodes[code] ?? 0, bytes.subarray(at, at + size)]);
    at += size;
  }
  return changes;
}
