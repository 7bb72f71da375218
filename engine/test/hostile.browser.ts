// Files that could keep the engine busy for ever, whether on purpose or by accident.

import { strToU8, unzipSync, zipSync } from "fflate";
import { afterAll, beforeAll, expect, it } from "vitest";
import { engineErrorTexts } from "../protocol";
import { addBook } from "./addBook";
import { Lab, type Reading } from "./browser";
import { makeEpub, numberedText } from "./makeEpub";
import { concat, makeMobi, u32 } from "./makeMobi";

let lab: Lab;
let reading: Reading;

beforeAll(async () => {
  lab = await Lab.start();
  reading = await lab.openPage();
});
afterAll(() => lab.stop());

/**
 * At a million repeats, work that grows with the square of the length would take about a trillion
 * steps, so a scan that starts again at each mark shows up as a test that never ends.
 */
const many = 1_000_000;
/**
 * A form offers its named controls as its own properties, so reading firstChild of this form
 * yields an input instead of its first child. The two named images in the row below do the same to
 * the document's body and querySelector.
 */
const fields = ["nextSibling", "firstChild", "parentNode", "attributes"].map(
  (name) => `<input name="${name}">`,
);

// In every row the hostile part shows no text, so the visible text must be exactly "Words",
// neither lost nor joined by leftovers.
it.each([
  ["comments at its start", "md", `${"<!-- -->".repeat(60)}\n\nWords`],
  ["a note that never ends", "md", `---${"\n".repeat(many)}Words`],
  [
    "fields that are named like the tree's own properties",
    "html",
    `<form>${fields.join("")}</form><img name="body"><img name="querySelector">Words`,
  ],
  ["a sheet whose comments never end", "html", `<style>${"/* ".repeat(many)}</style>Words`],
  ["a sheet whose addresses never end", "html", `<style>a{b:${"url(".repeat(many)}</style>Words`],
  ["boxes within each other", "html", `${"<span>".repeat(100_000)}Words`],
  ["tags that never end", "xml", `<a><b>Words</b>${"<!".repeat(many)}`],
  ["a header of blanks", "mhtml", `Subject: a${" ".repeat(many)}b\nContent-Type: text/html\n\nWords`],
])("opens a file with %s", async (name, extension, text) => {
  await reading.open(lab.stage(`${name}.${extension}`, strToU8(text)), { format: extension });
  expect(await reading.visibleText()).toBe("Words");
});

it("opens a chapter whose boxes would end the browser's tab", async () => {
  // The boxes are closed again so that the chapter stays well-formed, and only its depth is
  // unusual.
  const body = `${"<blockquote>".repeat(4900)}Words${"</blockquote>".repeat(4900)}`;
  await reading.open(lab.stage("deep.epub", makeEpub({ chapters: [{ name: "a.xhtml", body }] })));
  expect(await reading.visibleText()).toBe("Words");
});

/** Writes a number at an offset after each occurrence of a signature. */
function withNumber(file: Uint8Array, mark: string, place: number, number: number): Uint8Array {
  const copy = Buffer.from(file);
  // The search goes on four bytes later, so the signature must be four letters long. It works on a
  // copy, because the same book may serve other rows.
  for (let at = copy.indexOf(mark); at >= 0; at = copy.indexOf(mark, at + 4))
    copy.writeUInt32BE(number, at + place);
  return copy;
}

/**
 * Both 31s are the length of the text below, and 12 is the offset just behind its opening body
 * tag. If that text changes, these numbers must change with it.
 */
const later = {
  documents: [{ start: 0, skeleton: 31, insert: 12, fragment: 0 }],
  sheet: 31,
  contents: [{ label: "One", document: 0, offset: 0 }],
};
const laterMobi = makeMobi({ text: "<html><body>Words</body></html>", later });

/** Each character of its text stands for a phrase: "a" for one that contains itself eight times, "b" for a word. */
function circularMobi(): Uint8Array {
  // The entry for "b" (0x62) is one higher than its own byte, which makes it stand for phrase 1,
  // while the other bytes stand for phrase 0.
  const codes = Array.from({ length: 256 }, (_, byte) => ((byte + (byte === 0x62 ? 1 : 0)) << 8) | 0x88);
  // The phrases start at offsets 4 and 14: two bytes of length and eight letters fill the ten
  // between. The bit 0x80 marks "Words" as plain; the first phrase lacks it and is unpacked again,
  // so ten rounds would give 8 to the power of 10, over a billion pieces.
  const phrases = concat([0, 4, 0, 14], [0, 8], "aaaaaaaa", [0x80, 5], "Words");
  const pictures = [
    concat("HUFF", u32(24, 24, 24, 0, 0), u32(...codes)),
    concat("CDIC", u32(16, 2, 8), phrases),
  ];
  const file = Buffer.from(makeMobi({ text: "ab", pictures }));
  // The list of records starts at byte 78, and its first number is where the header record lies.
  // The three writes below turn on packing by phrases and name record 2 as the first of two
  // records that hold them.
  const head = file.readUInt32BE(78);
  file.writeUInt16BE(17480, head);
  file.writeUInt32BE(2, head + 112);
  file.writeUInt32BE(2, head + 116);
  return file;
}

it.each([
  ["names more labels than it has", withNumber(laterMobi, "INDX", 52, 0x7fffffff)],
  ["has a dictionary of phrases that name themselves", circularMobi()],
])("reads a MOBI file that %s", async (_, bytes) => {
  await reading.open(lab.stage("hostile.mobi", bytes), { format: "MOBI" });
  expect(await reading.visibleText()).toBe("Words");
});

/** Changes the uncompressed size of the last entry in the central directory. */
function withSize(archive: Uint8Array, size: number): Uint8Array {
  // Offsets count from the start of the buffer, so the archive must begin there. It is changed in
  // place.
  const view = new DataView(archive.buffer);
  // The record that ends a zip archive takes 22 bytes, so the search starts there and goes
  // backwards; the first directory header it meets belongs to the last entry.
  let at = archive.length - 22;
  while (view.getUint32(at, true) !== 0x02014b50) at--;
  view.setUint32(at + 24, size, true);
  return archive;
}

it("refuses an entry that would unpack to a gigabyte", async () => {
  const bytes = withSize(makeEpub({ chapters: [{ name: "a.xhtml", body: "Words" }] }), 2 ** 30);
  expect(await addBook(lab, reading, "bomb.epub", bytes)).toMatchObject([
    { message: engineErrorTexts.damaged },
  ]);
});

it("gives up an entry that hides how large it is", async () => {
  // The package file is taken out and added again behind the others, because withSize changes only
  // the last entry. That entry then claims 0 bytes but unpacks to 8,000,000.
  const { "OPS/book.opf": _, ...files } = unzipSync(
    makeEpub({ chapters: [{ name: "a.xhtml", body: "Words" }] }),
  );
  const bytes = withSize(zipSync({ ...files, "OPS/book.opf": new Uint8Array(8_000_000) }), 0);
  expect(await addBook(lab, reading, "liar.epub", bytes)).toMatchObject([
    { error: "An entry is larger than it says" },
  ]);
});

it("says that a part is missing of an archive that ends early, unless only its list is", async () => {
  const whole = makeEpub({
    chapters: ["a", "b"].map((name) => ({ name: `${name}.xhtml`, body: numberedText(50) })),
  });
  // Losing a fifth takes the central directory and more, so the book is still announced, but as
  // incomplete.
  const [cut] = await addBook(lab, reading, "cut.epub", whole.subarray(0, whole.length * 0.8));
  expect(cut).toMatchObject({ event: "metadata", isIncomplete: true });
  // The last 40 bytes are the 22 of the end record and 18 of a directory header, so all the
  // chapters are whole and the answer must not have isIncomplete.
  const [unlisted] = await addBook(lab, reading, "unlisted.epub", whole.subarray(0, -40));
  expect(unlisted).toEqual({ event: "metadata", bookInfo: expect.anything() });
});
