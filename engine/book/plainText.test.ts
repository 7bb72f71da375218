/*
 * Runs the plain text code on small synthetic books and compares whole results, so an extra or
 * missing heading or paragraph fails as well. Headings and decoding are tested directly. For line
 * joining, the width that `wrapWidth` measures is handed to `paragraphs`, as when a book is
 * opened.
 */
import { expect, it } from "vitest";
import { findHeadings } from "./chapterHeadings";
import { decodePlainText } from "./encoding";
import { paragraphs, wrapWidth } from "./plainText";

/**
 * About 3,800 characters on one line, with empty lines around it, so that each name stands alone
 * and has a chapter's length of text after it.
 */
const body = `\n\n${"Words of the chapter, in a row. ".repeat(120)}\n\n`;
const titles = (text: string) => findHeadings(text).map(({ title }) => title);

it.each([
  [["第一章 山中", "第二章", "第十二回 歸來"]],
  [["楔子", "第一卷 风起", "第001章 雪"]],
  [["Prologue", "CHAPTER I.", "Chapter Two: The Sea", "Part 3"]],
  [["Глава первая", "Глава 2. Море", "Эпилог"]],
  [["Chapitre premier", "Chapitre II", "Capítulo 3 – El mar", "Kapitel 4"]],
  [["제1장 바다", "제 2 화"]],
  [["الفصل الأول", "الفصل الثاني"]],
  [["I.", "II. The Sea", "III.", "IV."]],
  [["一", "二", "三", "四", "五 海", "六", "七", "八", "九", "十", "十一", "十二"]],
])("finds the chapters %j", (names) => {
  expect(titles(names.map((name) => name + body).join(""))).toEqual(names);
});

it("takes no sentence, list of contents or page number for a chapter", () => {
  const list = ["CONTENTS", "Chapter 1 .... 3", "Chapter 2 .... 9", "Chapter 3 .... 20", "Chapter 4 .... 31"];
  const real = ["Chapter 1", "Chapter 2", "Chapter 3", "Chapter 4"];
  const sentences = "Part of it was lost\nchapter 7 of my life\n第一部电影\n第二回见面时，\n";
  expect(titles(`${list.join("\n")}\n\n${real.map((name) => name + body + sentences).join("")}`)).toEqual(
    real,
  );
  // Forty pages of 1,440 characters, each followed by its number alone on a line. Such a rising
  // series looks like bare numeral headings but must yield none.
  const pages = Array.from({ length: 40 }, (_, i) => `${"A page of text. ".repeat(90)}\n\n${i + 1}\n\n`);
  expect(titles(pages.join(""))).toEqual([]);
});

it("joins lines that were broken at a width, and leaves verse and single lines alone", () => {
  const prose = [
    "It was a long road to the sea and the old man had walked it many times in",
    "his life, but never in the snow and never with a child who asked for every",
    "stone by its name.",
    "",
    "   Under the water",
    "   never a light,",
    "",
  ];
  // The repetition gives `wrapWidth` the 20 lines that it needs at least. The lines have 73, 74
  // and 18 columns, so the width is 74.
  const width = wrapWidth(`${prose.slice(0, 4).join("\n")}\n`.repeat(30));
  expect(paragraphs(prose, width)).toEqual([
    prose.slice(0, 3).join(" "),
    "Under the water",
    "never a light,",
  ]);
  const verse = "Shall I compare thee to a summer's day?\nThou art more lovely and more temperate:\n";
  const rest =
    "Rough winds do shake the darling buds of May,\nAnd summer's lease hath all too short a date;\n";
  expect(wrapWidth((verse + rest).repeat(20))).toBe(0);
  expect(
    wrapWidth("他走了。\n「你去哪里？」她问，声音很轻，像是怕惊动了窗外那只一动不动的鸟。\n".repeat(40)),
  ).toBe(0);
});

// The expected text of the second case also proves that the mark is dropped.
it.each([
  ["utf-8 without a mark", [0xe6, 0xb5, 0xb7], "utf-8", "海"],
  ["utf-16 with a mark", [0xff, 0xfe, 0x77, 0x6d], "utf-16le", "海"],
  ["utf-16 without one", [...Buffer.from("The sea. ", "utf16le")], "utf-16le", "The sea. "],
])("decodes %s", (_, bytes, charset, text) => {
  expect(decodePlainText(Uint8Array.from(bytes))).toEqual({ charset, text });
});
