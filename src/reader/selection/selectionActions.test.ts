/*
 * Runs the menu's actions and the saving of notes against the real stores and settings, with
 * toasts collected in a list instead of displayed. The table of cases checks where each action
 * leads under given settings. The tests after it cover writes that fail or that meet a change from
 * another device: what the user typed must survive, and what was not edited must not be
 * overwritten.
 */
import { beforeEach, expect, it, vi } from "vitest";
import { ConfigService } from "@/kit/settings/configService";
import { formatHighlightValue } from "@/kit/text/highlightUtil";
import { DatabaseService, recordAddress } from "@/services/records/databaseService";
import { setToastDisplay } from "@/services/toast";
import { useManagerStore } from "@/stores/managerStore";
import { useReaderStore } from "@/stores/readerStore";
import { EnginePage } from "../../../test/enginePage";
import { testBook, testNote } from "../../../test/testRecords";
import { addNote, updateNote } from "./notes";
import { selectionActions } from "./selectionActions";

let toasts: string[];
// The current sheet lives in a store shared by the tests, so it is cleared here; a sheet left by
// one case would otherwise count as the outcome of the next.
beforeEach(() => {
  toasts = [];
  setToastDisplay({ show: ({ text }) => toasts.push(text), hide: () => {} });
  useManagerStore.setState({ currentSheet: "" });
});

it.each([
  ["dictionary", {}, "dictionarySheet"],
  ["dictionary", { isDisableAI: "yes" }, "allowThirdSheet"],
  ["dictionary", { isEnableDict: "yes" }, "Please select a thirdparty dictionary"],
  [
    "dictionary",
    { isEnableDict: "yes", defaultDictionary: "youdao" },
    "App not installed: Youdao Dictionary",
  ],
  [
    "translate",
    { isEnableTrans: "yes", defaultTranslator: "custom-ai-trans-plugin", aiTranslateModel: "m" },
    "translationSheet",
  ],
  ["ask-ai", { isDisableAI: "yes" }, "allowThirdSheet"],
  [
    "ask-ai",
    {
      isDisableAI: "yes",
      isEnableAIAssistance: "yes",
      defaultAIAssistance: "custom-ai-assistance-plugin",
      aiAssistanceModel: "m",
    },
    "aiToolSheet",
  ],
] as const)("%s with the settings %o leads to %s", async (action, settings, outcome) => {
  ConfigService.setAllObjectConfig(settings, "readerConfig");
  await selectionActions[action]("whale");
  // The sheet and the toasts are checked as one list, so an action that opened a sheet and also
  // showed a message would fail.
  expect([useManagerStore.getState().currentSheet, ...toasts].filter(Boolean)).toEqual([outcome]);
});

it("draws no note that could not be written, says so, and keeps the selection", async () => {
  const page = new EnginePage();
  useReaderStore.setState({
    webviewRef: { current: page.view },
    selectedText: "whale",
    isShowSelectionMenu: true,
  });
  // Only the next save fails. `addNote` then returns before it closes the selection or draws
  // anything, so the page has been asked for nothing.
  vi.spyOn(DatabaseService, "saveRecord").mockResolvedValueOnce(false);
  const book = testBook({ key: "7" });
  expect(await addNote(book, { styleType: "wavy", color: "#FF0000" }, "Big")).toBe(false);
  expect([page.asked, toasts, useReaderStore.getState().isShowSelectionMenu]).toEqual([
    [],
    ["Operation failed"],
    true,
  ]);
});

it("keeps what was written in a note that another device has deleted meanwhile", async () => {
  const note = testNote({ bookKey: "7", text: "whale", notes: "Big" });
  await DatabaseService.saveRecord(note, "notes");
  await DatabaseService.deleteRecord(note.key, "notes");
  // No stored record is found, so the note is saved anew from the editor's copy with the edits
  // applied, rather than updated.
  expect(await updateNote(note, { styleType: "wavy", color: "#FF0000" }, "Very big")).toBe(true);
  expect(await DatabaseService.getRecord(note.key, "notes")).toMatchObject({ notes: "Very big" });
});

it("changes of a note only what was edited, and leaves the rest as another device has written it", async () => {
  const style = { styleType: "wavy", color: "#FF0000" } as const;
  const note = testNote({ key: "3", bookKey: "7", text: "whale", notes: "Big" });
  note.color = formatHighlightValue(style);
  // The database already holds "Very big" while `note`, the editor's copy, still says "Big", as if
  // a sync had come in between.
  await DatabaseService.saveRecord({ ...note, notes: "Very big" }, "notes");
  const address = recordAddress("notes", note.key);
  const known = ConfigService.getSyncRecord(address);
  expect(await updateNote(note, style, "Big")).toBe(true);
  // Text and colour equal those the editor was opened with, so nothing is written. An unchanged
  // sync record shows that.
  expect(ConfigService.getSyncRecord(address)).toEqual(known);
  expect(await DatabaseService.getRecord(note.key, "notes")).toMatchObject({ notes: "Very big" });

  const blue = { styleType: "wavy", color: "#0000FF" } as const;
  const stored = () => DatabaseService.getRecord(note.key, "notes");
  // Only the colour differs from the editor's copy, so the newer text stays.
  expect(await updateNote(note, blue, "Big")).toBe(true);
  expect(await stored()).toMatchObject({ notes: "Very big", color: formatHighlightValue(blue) });
  // `note` still has the red style, so passing red counts as no edit of the colour: the stored
  // blue remains and only the text is replaced.
  expect(await updateNote(note, style, "Blue")).toBe(true);
  expect(await stored()).toMatchObject({ notes: "Blue", color: formatHighlightValue(blue) });
});
