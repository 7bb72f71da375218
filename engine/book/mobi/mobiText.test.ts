import { expect, it } from "vitest";
import { bytesOf, concat, u32 } from "../../test/makeMobi";
import { unpackDictionary, unpackPairs } from "./mobiText";

it("repeats text by distance and length, and puts blanks back", () => {
  // "sea", two literal bytes, "sea" again from a distance of 5, and a character with a space before it.
  const packed = concat("sea", [2, 0xc3, 0xa9, 0x80, (5 << 3) | 0, 0x80 | 0x61]);
  expect(unpackPairs(packed)).toEqual(bytesOf("seaésea a"));
});

it("unpacks phrases by codes of any length, and phrases inside phrases", () => {
  // Codes of eight bits select the phrases counted back from 255. Codes that begin with eight zeros have a ninth bit,
  // and select those counted back from 257.
  const short = Array.from({ length: 256 }, (_, code) => (code ? (255 << 8) | 0x80 | 8 : 9));
  const long = Array.from({ length: 32 }, (_, i) => (i === 8 ? [0, 257] : [1, 0]));
  const codes = concat("HUFF", u32(24, 24, 24 + 1024), new Uint8Array(8), u32(...short, ...long.flat()));
  const phrases = Array.from({ length: 258 }, (_, i) => ({ bytes: [255 - i], isPlain: true }));
  phrases[257] = { bytes: [...bytesOf("sea")], isPlain: false };
  phrases[256] = { bytes: [...bytesOf(" and ")], isPlain: true };
  const list = (some: typeof phrases) => {
    let at = some.length * 2;
    const offsets = some.flatMap(({ bytes }) => {
      const offset = [at >> 8, at & 0xff];
      at += bytes.length + 2;
      return offset;
    });
    const entries = some.flatMap(({ bytes, isPlain }) => [isPlain ? 0x80 : 0, bytes.length, ...bytes]);
    return concat("CDIC", u32(16, phrases.length, 8), offsets, entries);
  };
  const unpack = unpackDictionary([codes, list(phrases.slice(0, 256)), list(phrases.slice(256))]);
  // "x", the long code 0, the long code 1, "y", and an incomplete code.
  const bits = `${"x".charCodeAt(0).toString(2).padStart(8, "0")}000000000000000001${"y".charCodeAt(0).toString(2).padStart(8, "0")}000000`;
  const packed = bits.match(/.{8}/g)?.map((byte) => Number.parseInt(byte, 2)) ?? [];
  expect(new TextDecoder().decode(unpack(Uint8Array.from(packed)))).toBe("xsea and y");
});
