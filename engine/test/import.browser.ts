import { afterAll, beforeAll, expect, it } from "vitest";
import { engineErrorTexts } from "../protocol";
import { addBook, isMetadata } from "./addBook";
import { Lab } from "./browser";
import { makeEpub } from "./makeEpub";

let lab: Lab;
beforeAll(async () => {
  lab = await Lab.start();
});
afterAll(() => lab.stop());

const drawing = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 30 40"><path d="M0 0h30v40z"/></svg>`;

it("answers a file once, with all that the book says of itself", async () => {
  const bytes = makeEpub({
    title: "Salt &amp; Snow",
    isFixed: true,
    chapters: [{ name: "one.xhtml", body: "<p>Words.</p>" }],
    files: { "cover.svg": drawing },
  });
  const answers = await addBook(lab, "a.file.Epub", bytes);
  expect(answers).toHaveLength(1);
  expect(answers[0]).toEqual({
    event: "metadata",
    bookInfo: {
      key: expect.stringMatching(/^\d{13}$/),
      name: "Salt & Snow",
      author: "Some One",
      description: "",
      md5: "0a1b",
      cover: expect.stringMatching(/^data:image\/png;base64,[\w+/]{100}/),
      format: "EPUB",
      publisher: "",
      size: bytes.length,
      page: 0,
      path: "file:///books/a.file.Epub",
      charset: "",
      published: "",
      modified: "",
      identifier: "urn:uuid:test",
      language: "en",
      subject: "",
      rights: "",
      isbn: "",
      layout: "pre-paginated",
    },
  });
});

it("names a book without a title after its file, and takes the picture on its first page as the cover", async () => {
  const chapters = [{ name: "one.xhtml", body: `<div><img src="front.svg"/></div>` }];
  const bytes = makeEpub({ title: " ", chapters, files: { "front.svg": drawing } });
  const [answer] = await addBook(lab, "a.file.epub", bytes);
  if (!isMetadata(answer)) throw new Error(JSON.stringify(answer));
  expect(answer.bookInfo.name).toBe("a.file");
  expect(answer.bookInfo.cover).toMatch(/^data:image\/png;base64,/);
});

it.each([
  ["a file that is not there", null, engineErrorTexts.notFound],
  ["an empty file", new Uint8Array(), engineErrorTexts.damaged],
  ["a file of no known kind", new Uint8Array(5000).fill(7), engineErrorTexts.unsupported],
])("answers once that it can't take %s", async (_, bytes, message) => {
  const answers = await addBook(lab, "book.ofd", bytes);
  expect(answers).toEqual([{ event: "error", error: expect.any(String), message }]);
});
