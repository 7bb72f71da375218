/*
 * Checks the byte helpers against small values worked out by hand, and against `Buffer` or plain
 * bigint arithmetic where those give the same answer.
 */
import { expect, test } from "vitest";
import {
  base64UrlDecode,
  base64UrlEncode,
  bytesToBigInt,
  foldMegaKey,
  modPow,
  packMegaAttributes,
  parseMegaAttributes,
  readWordBE,
  utf8Bytes,
  writeWordBE,
} from "./megaBytes";

const text = (bytes: Uint8Array) => Buffer.from(bytes).toString("latin1");

// `MEGA{"n":"a"}` has 13 bytes and gets 3 zeros; 16 bytes get no extra block, and 17 need a
// second.
test("attributes are padded to whole blocks", () => {
  expect(text(packMegaAttributes({ n: "a" }))).toBe('MEGA{"n":"a"}\0\0\0');
  expect(packMegaAttributes({ n: "abcd" })).toHaveLength(16);
  expect(packMegaAttributes({ n: "abcde" })).toHaveLength(32);
});

// A lone 0xe9 is not valid UTF-8, so it is read as Latin-1. `MEGA{}` fails the check for a quote
// after the brace.
test.each([
  ['MEGA{"n":"\xc3\xa9"}\0rest', { n: "é" }],
  ['MEGA{"n":"\xe9"}', { n: "é" }],
  ["MEGA{}", undefined],
  ['MEGA{"n":', undefined],
])("attributes are read from %j", (block, attributes) => {
  expect(parseMegaAttributes(Buffer.from(block, "latin1"))).toEqual(attributes);
});

test("URL-safe Base64 goes both ways, with and without padding", () => {
  expect(base64UrlEncode(Uint8Array.of(251, 255))).toBe("-_8");
  for (const form of ["-_8", "-_8=", "+/8="]) expect([...base64UrlDecode(form)]).toEqual([251, 255]);
});

test("a file's key folds, a folder's key stays", () => {
  const half = Uint8Array.from({ length: 16 }, (_, index) => index * 15);

  expect([...foldMegaKey(Uint8Array.of(...half, ...half))]).toEqual(new Array(16).fill(0));
  expect(foldMegaKey(half)).toEqual(half);
});

// The word starts at byte 8 of the underlying buffer, so ignoring `byteOffset` would fail. Its top
// bit is set, so a signed read would be negative.
test("words inside a part of a larger buffer", () => {
  const part = new Uint8Array(12).subarray(4);
  writeWordBE(part, 4, 0xfedcba98);

  expect(part[4]).toBe(0xfe);
  expect(readWordBE(part, 4)).toBe(0xfedcba98);
});

test("large numbers", () => {
  expect(bytesToBigInt(Uint8Array.of())).toBe(0n);
  expect(bytesToBigInt(Uint8Array.of(1, 0, 255))).toBe(65_791n);
  const prime = 2n ** 127n - 1n;
  // By Fermat's little theorem the result is 1 for a prime modulus.
  expect(modPow(123_456_789n, prime - 1n, prime)).toBe(1n);
  expect(modPow(7n, 13n, 11n)).toBe(7n ** 13n % 11n);
});

test("a text that is no proper Unicode still gives bytes", () => {
  expect([...utf8Bytes("é📚")]).toEqual([...Buffer.from("é📚")]);
  // The lone surrogate 0xd83d keeps only its low byte, 0x3d.
  expect([...utf8Bytes("a\ud83d")]).toEqual([0x61, 0x3d]);
});
