/*
 * Checks cover storage by writing real files through the storage layer and reading them back. The
 * cover folder is emptied before each test, so a list of file names shows just what that test
 * left. Covers come in as data URLs or as image files, and the drive is a test double whose
 * content can be compared.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { documentDirectory, files } from "@/device/storage/files";
import { ConfigService } from "@/kit/settings/configService";
import { connectTestDrive } from "../../../test/testDrive";
import { testBook } from "../../../test/testRecords";
import { DatabaseService } from "../records/databaseService";
import { CoverUtil, deleteBrokenCover } from "./coverUtil";

const folder = files.join(documentDirectory, "cover");
const picture = (type: string) => `data:${type};base64,${btoa("picture")}`;

beforeEach(async () => {
  vi.restoreAllMocks();
  vi.spyOn(console, "error").mockImplementation(() => {});
  ConfigService.removeItem("defaultSyncOption");
  await files.remove(folder);
});

// The extension pattern accepts word characters only, so "svg+xml" fails to match at the plus sign
// and falls back to png. The last three have no decodable payload: no "base64," marker, an invalid
// character, and nothing at all. They must leave no file.
test.each([
  [picture("image/jpeg"), ["1.jpeg"]],
  [picture("image/svg+xml"), ["1.png"]],
  [btoa("picture"), []],
  ["data:image/png;base64,!", []],
  ["", []],
])("the cover %s becomes %j", async (cover, names) => {
  await CoverUtil.saveCover("1", cover);

  expect(await CoverUtil.getLocalCoverList()).toEqual(names);
  if (names.length > 0) expect(await files.readText(await CoverUtil.getCoverUri("1"))).toBe("picture");
  else expect(await CoverUtil.getCoverUri("1")).toBe("");
});

test("a book has one cover, both on the device and on the drive", async () => {
  // Key 12 begins with key 1, so a lookup by bare prefix would delete the wrong book's cover here.
  const drive = connectTestDrive({ "cover/1.png": "old", "cover/12.png": "other" });
  for (const name of ["1.png", "12.png"]) await files.write(files.join(folder, name), "old");
  const chosen = files.join(documentDirectory, "temp", "Photo.JPG");
  await files.write(chosen, "new");

  const inDrive = () => Object.fromEntries(drive.content);
  await DatabaseService.saveRecord(testBook({ key: "1" }), "books");

  await CoverUtil.saveCoverUri("1", chosen);

  expect(await CoverUtil.getLocalCoverList()).toEqual(["1.JPG", "12.png"]);
  // Polled, because saveCoverUri returns before its upload has ended.
  await expect.poll(inDrive).toEqual({ "cover/12.png": "other", "cover/1.JPG": "new" });
  await CoverUtil.deleteCover("1");
  expect(await CoverUtil.getLocalCoverList()).toEqual(["12.png"]);
  await expect.poll(inDrive).toEqual({ "cover/12.png": "other" });
});

test("only empty cover files are deleted as broken", async () => {
  await files.write(files.join(folder, "1.png"), "");
  // One byte is no image either, but only the size counts.
  await files.write(files.join(folder, "2.png"), "x");

  await deleteBrokenCover();

  expect(await CoverUtil.getLocalCoverList()).toEqual(["2.png"]);
});

test("an image from a book is saved to a temporary file", async () => {
  const first = await CoverUtil.getImageUriFromBase64(picture("image/webp"));
  const second = await CoverUtil.getImageUriFromBase64(picture("image/webp"));

  expect(first).toMatch(/\.webp$/);
  // Each call creates a new key for the name, so equal images don't overwrite each other.
  expect(second).not.toBe(first);
  expect(await files.readText(first)).toBe("picture");
  expect(await CoverUtil.getImageUriFromBase64("nonsense")).toBe("");
});
