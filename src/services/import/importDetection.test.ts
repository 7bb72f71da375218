/*
 * Checks how a file's format is found from path, name, MIME type or first bytes, and which chapter
 * pattern a TXT book gets. Real files are written where the detection has to read them.
 */
import { expect, it } from "vitest";
import { cacheDirectory, files } from "@/device/storage/files";
import { ConfigService } from "@/kit/settings/configService";
import { getFileExtension, getParserRegex } from "./importDetection";

it("detects a file's format from its path, name or MIME type", async () => {
  const picture = files.join(cacheDirectory, "a.jpg");
  await files.write(picture, "picture");
  // This path has no dot, so the name decides.
  expect(await getFileExtension("Book.EPUB", "content://provider/12", "")).toBe("epub");
  expect(await getFileExtension("book", "content://provider/12", "application/pdf")).toBe("pdf");
  // No book format matches, but the file exists, so its path's extension is returned.
  expect(await getFileExtension("a", picture, "")).toBe("jpg");
});

// In a ZIP the byte at index 8 counts: 8 stays cbz, 12 becomes cb7. An empty file stays cbz.
it.each([
  ["Rar!\x1a\x07\x01\0", "cbr"],
  ["7z\xbc\xaf\x27\x1c\0\x04", "cb7"],
  ["PK\x03\x04\x14\0\0\0\x08\0", "cbz"],
  ["PK\x03\x04\x2e\0\0\0\x0c\0", "cb7"],
  ["", "cbz"],
])("takes a comic named .cbz that starts with %j for a %s", async (start, extension) => {
  const comic = files.join(cacheDirectory, "comic.cbz");
  await files.write(
    comic,
    Uint8Array.from(start, (sign) => sign.charCodeAt(0)),
  );
  expect(await getFileExtension("comic.cbz", comic, "")).toBe(extension);
});

it("finds the chapter pattern for a TXT book", () => {
  // Parsers are matched by `value`, so this one replaces the built-in default.
  const own = { label: "Mine", value: "Default parser", regex: "^§" };
  expect(getParserRegex("pdf")).toBe("");
  expect(getParserRegex("TXT")).toBe("");
  ConfigService.setObjectConfig("1", own, "txtParsers");
  expect(getParserRegex("story.txt")).toBe("^§");
  ConfigService.setObjectConfig("77", { defaultTxtParser: "English novel parser" }, "bookRules");
  expect(getParserRegex("txt", "77")).toContain("Chapter");
});
