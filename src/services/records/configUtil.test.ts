/*
 * Checks which notes the queries choose, and in which order. The notes are saved once for all
 * tests, which only read them.
 */
import { beforeAll, expect, test } from "vitest";
import { testNote } from "../../../test/testRecords";
import { ConfigUtil, type NoteType } from "./configUtil";
import { DatabaseService } from "./databaseService";

beforeAll(async () => {
  // Empty `notes` make a highlight, as in 1 and 3. Note 4 is expected nowhere, although its text
  // contains the keyword, because every type filter leaves out `annotation`.
  const notes = [
    { key: "1", bookKey: "a", notes: "", text: "The ABBEY at night" },
    { key: "2", bookKey: "a", notes: "xaby", text: "" },
    { key: "3", bookKey: "b", notes: "", text: "Nothing" },
    { key: "4", bookKey: "b", notes: "annotation", text: "ab" },
  ];
  const others = testNote({ chapter: "Chapter", chapterIndex: 7, percentage: "0.5" });
  for (const note of notes) await DatabaseService.saveRecord({ ...others, ...note }, "notes");
});

const keysOf = (rows: { key: string }[]) => rows.map(({ key }) => key);

// The direction becomes part of the SQL text, so anything but ASC and DESC gives no rows;
// undefined means DESC.
test.each<[string, NoteType, string | undefined, string[]]>([
  ["", "", undefined, ["3", "2", "1"]],
  ["", "highlight", "ASC", ["1", "3"]],
  ["", "note", undefined, ["2"]],
  ["a", "", "ASC", ["1", "2"]],
  ["none", "", "ASC", []],
  ["", "", "ASC; DROP TABLE notes", []],
])("of book %j the type %j, ordered %s", async (bookKey, type, direction, keys) => {
  expect(keysOf(await ConfigUtil.getNotesByBookKeyAndType(bookKey, type, direction))).toEqual(keys);
});

test("the search finds a keyword in notes and in highlighted texts, the newest first", async () => {
  // Note 1 matches by its highlighted ABBEY, as case does not count, and note 2 by the middle of a
  // word.
  expect(await ConfigUtil.searchNotesByKeyword("ab", "", "")).toEqual([
    { key: "2", bookKey: "a", chapterIndex: 7, notes: "xaby" },
    { key: "1", bookKey: "a", chapterIndex: 7, notes: "" },
  ]);
  expect(keysOf(await ConfigUtil.searchNotesByKeyword("ab", "a", "note"))).toEqual(["2"]);
  expect(keysOf(await ConfigUtil.getNoteList())).toEqual(["1", "2", "3"]);
});
