// Fonts in MOBI files are compressed, and their first bytes are obfuscated with a key that precedes them.

import { unzlibSync } from "fflate";
import { viewOf } from "./mobiFile";

export function readFont(record: Uint8Array): Uint8Array<ArrayBuffer> {
  const view = viewOf(record);
  const flags = view.getUint32(8);
  const font = new Uint8Array(record.subarray(view.getUint32(12)));
  const keyStart = view.getUint32(20);
  const key = record.subarray(keyStart, keyStart + view.getUint32(16));
  if (flags & 2 && key.length) {
    const end = Math.min(font.length, key.length === 16 ? 1024 : 1040);
    for (let i = 0; i < end; i++) font[i] = (font[i] ?? 0) ^ (key[i % key.length] ?? 0);
  }
  return flags & 1 ? new Uint8Array(unzlibSync(font)) : font;
}
