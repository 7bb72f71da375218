/*
 * Runs importFiles on real files in a temporary folder and reads the outcome from the manager
 * store, where the add-book sheet finds its list. `fileOf` plays the other app: it writes a file
 * and returns an address under the picked folder. Toast texts are gathered in a shared array that
 * is emptied before each test, so a test can count the messages it caused itself.
 */
import { mkdirSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeEach, expect, it } from "vitest";
import { documentDirectory, files } from "@/device/storage/files";
import { pickFolder } from "@/device/storage/folders";
import { setToastDisplay } from "@/services/toast";
import { useManagerStore } from "@/stores/managerStore";
import { temporaryFolder } from "../../test/testHost";
import { importFiles } from "./importFiles";

const outside = temporaryFolder();
const messages: string[] = [];
setToastDisplay({ show: ({ text }) => messages.push(text), hide: () => {} });
beforeEach(() => messages.splice(0));
afterAll(() => rmSync(outside, { recursive: true, force: true }));

/** Writes a file outside the app's folders and returns its address. */
async function fileOf(folder: string, name: string, text: string): Promise<string> {
  mkdirSync(join(outside, folder), { recursive: true });
  writeFileSync(join(outside, folder, name), text);
  return files.join(await pickFolder(join(outside, folder)), name);
}

// The space, the umlaut and the percent sign would show a name that is decoded once too often or
// not at all. The sizes are the bytes of "first" and "second".
it("hands a copy of each file to the add-book sheet", async () => {
  const first = await fileOf("one", "Über 100%.txt", "first");
  const second = await fileOf("two", "Über 100%.txt", "second");
  await importFiles([first, second]);
  const { addBookConfigs, currentSheet } = useManagerStore.getState();
  expect(currentSheet).toBe("addLocalSheet");
  expect(addBookConfigs).toMatchObject([
    { bookName: "Über 100%.txt", extension: "txt", size: 5 },
    { bookName: "Über 100%.txt", extension: "txt", size: 6 },
  ]);
  // Both books have the same name, so reading them back shows that neither copy has overwritten
  // the other.
  const paths = addBookConfigs?.map(({ path }) => path) ?? [];
  expect(await Promise.all(paths.map(files.readText))).toEqual(["first", "second"]);
  // The copy has the same MD5 as the one kept under the plain name, so the path of the first
  // import must come back.
  await importFiles([first]);
  expect(useManagerStore.getState().addBookConfigs?.[0]?.path).toBe(paths[0]);
});

it("goes on without a file that is not there", async () => {
  const book = await fileOf("three", "here.epub", "book");
  await importFiles([`${book}.gone`, book]);
  expect(useManagerStore.getState().addBookConfigs).toMatchObject([{ bookName: "here.epub" }]);
  expect(messages).toHaveLength(1);
});

it.each([
  "file:///documents/config/secret.txt",
  "file:///%64ocuments/config/secret.txt",
  "file:///elsewhere/../documents/config/secret.txt",
  "file:///elsewhere/%2E%2e/documents/config/secret.txt",
])("does not import the app's own files: %s", async (address) => {
  // The file really exists, so that only the check of the address can keep the list empty. %64 is
  // an encoded "d", %2E an encoded dot.
  await files.write(files.join(documentDirectory, "config", "secret.txt"), "secret");
  await importFiles([address]);
  expect(useManagerStore.getState().addBookConfigs).toEqual([]);
});
