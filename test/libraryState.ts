// Creates two small, completely different libraries, and returns everything that a restore can change as one value, for
// comparison.

import { documentDirectory, files } from "@/device/storage/files";
import { configList } from "@/kit/settings/configList";
import { ConfigService } from "@/kit/settings/configService";
import { entriesOf } from "@/services/library/libraryFolders";
import { DatabaseService } from "@/services/records/databaseService";
import { testBook, testNote } from "./testRecords";

/** The settings with the records, each with the setting that lists them. */
const recordItems = [
  ["kindleDevices", "kindleDeviceList"],
  ["textRules", "textRuleList"],
  ["customFonts", "fontList"],
  ["customBackgrounds", "backgroundList"],
] as const;

/**
 * The version also serves as key, name and content in the library, so a value found after a
 * restore shows where it came from.
 */
export type LibraryVersion = "saved" | "present";

export async function fillLibrary(version: LibraryVersion): Promise<void> {
  await DatabaseService.saveRecord(
    testBook({ key: version, name: version, format: "TXT", size: 1 }),
    "books",
  );
  await DatabaseService.saveRecord(testNote({ bookKey: version, chapterIndex: 1, text: version }), "notes");
  ConfigService.setListConfig(version, "recentBooks");
  // Each version fills a list that the other leaves alone. A restore therefore has to empty a list
  // as well as fill one.
  ConfigService.setListConfig(version, version === "saved" ? "deletedBooks" : "favoriteBooks");
  ConfigService.setObjectConfig(version, { percentage: "0.5" }, "recordLocation");
  // Every kind of record is stored under the version as its key, and that key is also entered in
  // the list belonging to it.
  for (const [records, list] of recordItems) {
    ConfigService.setObjectConfig(version, { label: version, value: version }, records);
    ConfigService.setListConfig(version, list);
  }
  // The cover "both" has the same name in both versions but another extension, so one file does
  // not simply overwrite the other. In contrast, "book/shared.txt" has the same path and differs
  // only in content.
  const coverType = version === "saved" ? "png" : "jpg";
  for (const path of [
    "book/shared.txt",
    `book/${version} 書 #1 كتاب%.txt`,
    `cover/${version}.png`,
    `cover/both.${coverType}`,
    `font/${version}.ttf`,
  ])
    await files.write(files.join(documentDirectory, ...path.split("/")), `${version} text`);
}

export async function libraryState() {
  const contents: Record<string, string> = {};
  // Only files directly in these three folders are read, each as text under a key such as
  // "cover/both.png".
  for (const folder of ["book", "cover", "font"]) {
    for (const { name } of await entriesOf(files.join(documentDirectory, folder)))
      contents[`${folder}/${name}`] = await files.readText(files.join(documentDirectory, folder, name));
  }
  // The set drops names that occur in more than one of these sources.
  const names = new Set([...configList, ...recordItems.flat(), "topBooks", "syncRecord"]);
  const items = [...names].map((name) => {
    const text = ConfigService.getItem(name) || "";
    // A list that was emptied and one that was never set count as equal: "[]", "{}" and a missing
    // value all become "".
    return [name, ["[]", "{}"].includes(text) ? "" : text];
  });
  return {
    books: await DatabaseService.getAllRecords("books"),
    notes: await DatabaseService.getAllRecords("notes"),
    items: Object.fromEntries(items),
    files: contents,
  };
}
