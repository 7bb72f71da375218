// A picture in an RTF file: its data, hexadecimal or binary, and its size.

import type { Picture } from "../word/model";
import { type Group, groupsIn, hexDigit, isText, wordIn } from "./groups";

export function pictureIn(group: Group): Picture | null {
  const source = groupsIn(group, "bin")[0]?.items.find(isText) ?? fromHex(group.items.filter(isText));
  const number = (name: string) => wordIn(group, name)?.value;
  // Metafiles give their size in hundredths of a millimetre, bitmaps in pixels.
  const twips = wordIn(group, "wmetafile") || wordIn(group, "emfblip") ? 0.567 : 15;
  const length = (side: string, axis: string) =>
    ((number(`pic${side}goal`) || (number(`pic${side}`) ?? 0) * twips) * (number(`picscale${axis}`) || 100)) /
    100;
  return source.length ? { source, width: length("w", "x"), height: length("h", "y") } : null;
}

function fromHex(texts: Uint8Array[]): Uint8Array {
  const bytes = new Uint8Array(texts.reduce((sum, text) => sum + text.length, 0) >> 1);
  let digits = 0;
  for (const text of texts) {
    for (const byte of text) {
      const digit = hexDigit(byte);
      if (digit < 0) continue;
      bytes[digits >> 1] = ((bytes[digits >> 1] ?? 0) << 4) | digit;
      digits++;
    }
  }
  return bytes.subarray(0, digits >> 1);
}
