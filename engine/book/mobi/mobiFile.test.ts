/*
 * Writes another code page number into a generated book's header and six bytes over its question
 * marks, then checks that the text decodes as Cyrillic.
 */
import { expect, it } from "vitest";
import { makeMobi } from "../../test/makeMobi";
import { openMobiFile, viewOf } from "./mobiFile";

it("reads a book in the code page that its header names", () => {
  const bytes = makeMobi({ text: "<p>??????</p>" });
  const view = viewOf(bytes);
  view.setUint32(view.getUint32(78) + 28, 1251);
  bytes.set([0xcf, 0xf0, 0xe8, 0xe2, 0xe5, 0xf2], bytes.indexOf("?".charCodeAt(0)));
  const { decode, text } = openMobiFile(bytes);
  expect(decode(text)).toBe("<p>Привет</p>");
});
