import { expect, it } from "vitest";
import { cacheDirectory, files } from "@/device/storage/files";
import { ConfigService } from "@/kit/settings/configService";
import { getFileExtension, getParserRegex } from "./importDetection";

it("detects a file's format from its path, name or MIME type", async () => {
  const picture = files.join(cacheDirectory, "a.jpg");
  await files.write(picture, "picture");
  expect(await getFileExtension("Book.EPUB", "content://provider/12", "")).toBe("epub");
  expect(await getFileExtension("book", "content://provider/12", "application/pdf")).toBe("pdf");
  expect(await getFileExtension("a", picture, "")).toBe("jpg");
});

it("finds the chapter pattern for a TXT book", () => {
  const own = { label: "Mine", value: "Default parser", regex: "^§" };
  expect(getParserRegex("pdf")).toBe("");
  expect(getParserRegex("TXT")).toBe("");
  ConfigService.setObjectConfig("1", own, "txtParsers");
  expect(getParserRegex("story.txt")).toBe("^§");
  ConfigService.setObjectConfig("77", { defaultTxtParser: "English novel parser" }, "bookRules");
  expect(getParserRegex("txt", "77")).toContain("Chapter");
});
