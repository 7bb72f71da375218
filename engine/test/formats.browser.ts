import { unzipSync, zipSync } from "fflate";
import { afterAll, beforeAll, describe, expect, it } from "vitest";
import { Lab } from "./browser";
import { makeEpub, numberedText } from "./makeEpub";

let lab: Lab;
beforeAll(async () => {
  lab = await Lab.start();
});
afterAll(() => lab.stop());

/** Opens a file under a name of its format, and tells what a reader sees of it first. */
async function open(name: string, content: string | Uint8Array, parserRegex = "") {
  const bytes = typeof content === "string" ? new TextEncoder().encode(content) : content;
  const reading = await lab.openPage();
  const format = name.slice(name.lastIndexOf(".") + 1).toUpperCase();
  const { book, place } = await reading.open(lab.stage(name, bytes), { format, parserRegex });
  return { reading, place: place.bookLocation, chapters: book.chapterList.map(({ label }) => label) };
}

describe("Plain text", () => {
  const story = ["== One", "It began.", "== Two", "It went <on> & on."].join("\n");

  it("is cut into chapters by the user's pattern", async () => {
    const { reading, chapters } = await open("story.txt", story, "^==");
    expect(chapters).toEqual(["== One", "== Two"]);
    await reading.turn("next");
    expect(await reading.visibleText()).toBe("== Two It went <on> & on.");
    await reading.page.close();
  });

  it.each([
    ["is no pattern", "(", story],
    ["never ends", "^(=+)+$", `${"=".repeat(60)}-\n${story}`],
    ["finds nothing", "^Chapter", story],
  ])("opens in parts when the user's pattern %s", async (_, pattern, text) => {
    const { reading, chapters } = await open("story.txt", text, pattern);
    expect(chapters).toEqual(["Chapter 0"]);
    await reading.page.close();
  });

  it("opens in an old encoding", async () => {
    // "第一章 海" and a sentence, in GB 18030.
    const line = [0xb5, 0xda, 0xd2, 0xbb, 0xd5, 0xc2, 0x20, 0xba, 0xa3, 0x0d, 0x0a];
    const sentence = [0xcb, 0xfb, 0xd4, 0xda, 0xba, 0xa3, 0xb1, 0xdf, 0xd7, 0xdf, 0xa1, 0xa3, 0x0d, 0x0a];
    const { reading, place } = await open("sea.txt", Uint8Array.from([...line, ...sentence, ...sentence]));
    expect(place.text).toBe("第一章 海 他在海边走。 他在海边走。");
    await reading.page.close();
  });
});

describe("A damaged EPUB", () => {
  const whole = makeEpub({
    chapters: ["one", "two", "three"].map((name) => ({
      name: `${name}.xhtml`,
      body: numberedText(300, name),
    })),
  });

  it("that ends early gives what can be read", async () => {
    // The last chapter is lost and the one before it breaks off.
    const { reading, place } = await open("cut.epub", whole.subarray(0, whole.length * 0.6));
    expect(place.text).toMatch(/^one0 one1/);
    await reading.call("goToPercentage", 1);
    const { bookLocation } = await reading.next("page-changed");
    expect(bookLocation).toMatchObject({ chapterDocIndex: "1", text: expect.stringMatching(/^two\d+/) });
    await reading.page.close();
  });

  it("opens without its package document", async () => {
    const { "OPS/book.opf": _, ...files } = unzipSync(whole);
    const { reading, place } = await open("lost.epub", zipSync(files));
    expect(place.text).toMatch(/^one0 one1/);
    await reading.page.close();
  });
});
