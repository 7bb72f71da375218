/*
 * Checks the kit's helpers through the CommonTool object, so an entry dropped or rewired there
 * fails here. Node's Buffer is the independent reference for Base64, while fixed outputs pin what
 * a round trip can't show: the digest, the scrambled text and the handling of malformed text.
 */
import { expect, test } from "vitest";
import { CommonTool } from "./commonTool";

const { Base64 } = CommonTool;

test("finds types and extensions", () => {
  // An upper-case PDF gets no type, and "constructor" must not find the property that plain
  // objects inherit.
  const extensions = ["jpg", "azw", "db", "vlb", "PDF", "docx", "constructor"];
  expect(extensions.map(CommonTool.getMimeType)).toEqual([
    "image/jpg",
    "application/vnd.amazon.ebook",
    "application/x-sqlite3",
    "application/vnd.veldo.vlb",
    undefined,
    undefined,
    undefined,
  ]);
  const types = [
    "image/jpeg",
    "image/vnd.djvu",
    "application/vnd.amazon.ebook",
    "text/rtf",
    "application/vnd.veldo.vlb",
    "a/b",
  ];
  // The two lookups are not inverses: azw comes back as azw3, and the vlb type gives an empty
  // string just as the unknown a/b does.
  expect(types.map(CommonTool.getExtension)).toEqual(["jpeg", "djvu", "azw3", "rtf", "", ""]);
});

test("the text codec gives every whole text back", () => {
  for (const text of ["", "a", "añ", "读书📚", "line\nbreak"]) {
    expect(Base64.encode(text)).toBe(Buffer.from(text).toString("base64"));
    expect(Base64.decode(Base64.encode(text))).toBe(text);
    expect(Base64.decodeURL(Base64.encodeURL(text))).toBe(text);
  }
  expect(Base64.encodeURL("???>>>")).toBe("Pz8_Pj4-");
  expect(Base64.decode("YWJj\r\n ZA==")).toBe("abcd");
});

test("the text codec and broken texts", () => {
  const bytes = (text: string) => Buffer.from(Base64.encode(text), "base64").toString("hex");
  // A lone high surrogate before another character becomes U+FFFD (ef bf bd). At the end of the
  // text it keeps its own three bytes instead, as the lone low surrogate below does.
  expect(bytes("\ud83dx")).toBe("efbfbd78");
  expect(bytes("x\ud83d")).toBe("78eda0bd");
  expect(bytes("\udcdax")).toBe("edb39a78");

  const decoded = (hex: string) => Base64.decode(Buffer.from(hex, "hex").toString("base64"));
  // The lead byte e2 claims three bytes, so 78, the letter x, is swallowed with the broken
  // sequence and decoding resumes at b.
  expect(decoded("61e28278626364")).toBe("a\ufffdbcd");
  expect(decoded("61e282")).toBe("a\ufffd");
  expect(decoded("ff61")).toBe("\ufffda");
  expect(decoded("f490808061")).toBe("\ufffda");
  expect(decoded("c1a1")).toBe("a");
  // Five characters leave one over, and its six bits cannot fill a byte.
  expect(() => Base64.decode("YWJjZ")).toThrow("Invalid Base64 character");
});

test("bytes of any length survive Base64", () => {
  // 100,001 bytes leave a remainder of 2 when divided by 3, so the padded ending is covered too.
  const bytes = Uint8Array.from({ length: 100_001 }, (_, index) => index % 251);
  const text = CommonTool.arrayBufferToBase64(bytes);

  expect(text).toBe(Buffer.from(bytes).toString("base64"));
  expect(Buffer.from(CommonTool.base64ToArrayBuffer(text)).equals(bytes)).toBe(true);
});

test("digests and the scrambler", async () => {
  expect(await CommonTool.generateSHA256Hash("abc")).toBe(
    "ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad",
  );
  const long = "读书 and more than thirty-two bytes";
  expect(CommonTool.simpleDecrypt(CommonTool.simpleEncrypt(long, "key"), "key")).toBe(long);
  expect(CommonTool.simpleDecrypt(CommonTool.simpleEncrypt(long, "key"), "other")).not.toBe(long);
  expect(CommonTool.simpleEncrypt("abc", "key")).toBe("TRKC");
  expect(CommonTool.simpleEncrypt("", "key")).toBe("");
});
