/*
 * Checks that the encoding of bytes is recognised from the bytes alone, with the charset's name
 * compared as well as the text. Samples in single-byte encodings are made by decoding all 256 byte
 * values and using each letter's position in the result as its byte. Others are written as raw
 * bytes or damaged on purpose. The tests are independent and share only the Russian sentence.
 */
import { expect, test } from "vitest";
import { decodeMarkup, decodePlainText } from "./encoding";

const russian = "Все счастливые семьи похожи друг на друга, каждая несчастливая семья несчастлива по-своему.";

test.each(["ibm866", "windows-1251", "koi8-r"])("reads Russian without a stated encoding: %s", (charset) => {
  // `TextEncoder` writes nothing but UTF-8, so this table of the letter for each byte serves to
  // encode in reverse.
  const letters = new TextDecoder(charset).decode(Uint8Array.from({ length: 256 }, (_, code) => code));
  const bytes = Uint8Array.from(russian.repeat(3), (letter) => letters.indexOf(letter));
  expect(decodePlainText(bytes)).toEqual({ text: russian.repeat(3), charset });
});

test("reads Japanese that is written in ASCII bytes", () => {
  // The first escape sequence switches to two-byte Japanese and the second back to ASCII. As no
  // byte exceeds 0x7f, the whole would also be valid UTF-8.
  const bytes = new TextEncoder().encode("1: \x1b$B8cGZ$OG-\x1b(B.");
  expect(decodePlainText(bytes)).toEqual({ text: "1: 吾輩は猫.", charset: "iso-2022-jp" });
});

test.each([
  "Zażółć gęślą jaźń, powiedział źrebak.",
  "Über den Wäldern lag größerer Nebel.",
  "話說天下大勢，分久必合，合久必分。",
  "בראשית ברא אלהים את השמים",
])("keeps a text in UTF-8 readable that has a damaged byte: %s", (sentence) => {
  const encoder = new TextEncoder();
  const text = sentence.repeat(20);
  // 0x92 can only continue a character in UTF-8, not begin one, so it decodes to exactly one
  // replacement character.
  const bytes = Uint8Array.from([...encoder.encode(text), 0x92, ...encoder.encode(text)]);
  expect(decodePlainText(bytes)).toEqual({ text: `${text}\ufffd${text}`, charset: "utf-8" });
  expect(decodeMarkup(bytes)).toBe(`${text}\ufffd${text}`);
});

test.each([
  [
    "windows-874",
    "กาลครั้งหนึ่งนานมาแล้ว มีชายชราคนหนึ่งอาศัยอยู่ในกระท่อมเล็กๆ ริมแม่น้ำ ทุกเช้าเขาจะตื่นก่อนพระอาทิตย์ขึ้น ๑๒ นาที ",
  ],
  [
    "koi8-u",
    "Жив собі колись старий король, і мав він трьох синів. Найстарший усміхнувся, бо знав, що батько любить його. ",
  ],
  ["iso-8859-5", russian.toUpperCase().repeat(2)],
  ["windows-1256", "پدر هر روز صبح چاي مي‌خورد و براي پرندگان باغ کمي نان مي‌گذاشت. "],
  [
    "windows-1251",
    "The old house stood at the end of the street.\nСтарый дом стоял в конце улицы.\nhouse - дом\n".repeat(3),
  ],
])("detects %s, which passes for another encoding", (charset, text) => {
  const letters = new TextDecoder(charset).decode(Uint8Array.from({ length: 256 }, (_, code) => code));
  // A letter that the charset lacks would give -1, which is stored as 255. The samples must
  // therefore keep to letters the charset has.
  const bytes = Uint8Array.from(text, (letter) => letters.indexOf(letter));
  expect(decodePlainText(bytes)).toEqual({ text, charset });
});

test("takes Japanese syllables for no Thai", () => {
  // Two syllables of two bytes each, 100 times over. Half of the bytes are 0xa4, well above the
  // quarter at which `isThai` gives up.
  const bytes = Uint8Array.from({ length: 400 }, (_, i) => [0xa4, 0xc8, 0xa4, 0xea][i % 4] ?? 0);
  expect(decodePlainText(bytes)).toEqual({ text: "とり".repeat(100), charset: "euc-jp" });
});

test.each([
  "　　话说天下大势，分久必合，合久必分。周末七国分争，并入于秦。汉高祖一统天下。\n",
  "　メロスは激怒した。必ず、かの邪智暴虐の王を除かなければならぬと決意した。\n",
  "Call me Ishmael.\n",
])("reads UTF-16 without a byte order mark: %s", (text) => {
  const little = new Uint8Array(Buffer.from(text, "utf16le"));
  expect(decodePlainText(little)).toEqual({ text, charset: "utf-16le" });
  // `i ^ 1` swaps neighbours: index 0 takes byte 1, and 1 takes byte 0.
  const big = little.map((_, i) => little[i ^ 1] ?? 0);
  expect(decodePlainText(big)).toEqual({ text, charset: "utf-16be" });
});
