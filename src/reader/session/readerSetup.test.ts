/*
 * Checks that one book's state does not reach the next through the stores that all readers share.
 * The tests set up a reader for book 7, tear it down and set up another for book 8. Most then look
 * at the reader store, either at one field or by comparing it with an earlier snapshot. The last
 * group also starts work in the first book that finishes only after the second is set up.
 */
import { createRef } from "react";
import { expect, it, vi } from "vitest";
import { getNoteHighlightValue } from "@/kit/settings/highlightSettings";
import { DatabaseService } from "@/services/records/databaseService";
import { useManagerStore } from "@/stores/managerStore";
import { useReaderStore } from "@/stores/readerStore";
import { testBook, testNote } from "../../../test/testRecords";
import { receiveMessage } from "../messages/receive";
import { addNote } from "../selection/notes";
import { toggleBookmark } from "../toggleBookmark";
import { setUpReader, tearDownReader } from "./readerSetup";
import { ReadingSession } from "./readingSession";

/**
 * Equal in content but separate objects: readers are compared by identity, so one shared object
 * would make the first reader pass for the second.
 */
const first = { route: "/reader" } as const;
const second = { route: "/reader" } as const;
const book = testBook({ key: "7", name: "A book" });

/** What the user has chosen for all books, facts about the device, and the listener's sleep timer. */
const lasting =
  "backgroundList currentVolume customBackgrounds defaultDictionary defaultTranslator " +
  "speechSpeed systemBrightness timerValue";

/**
 * Leaves out the store's actions, so that only data is compared and overwritten.
 */
const fields = () =>
  Object.entries(useReaderStore.getState()).filter(([, value]) => typeof value !== "function");
/**
 * Compares by identity: an equal but newly made array or object counts as changed.
 */
const changedSince = (before: Map<string, unknown>) =>
  fields().flatMap(([field, value]) => (value === before.get(field) ? [] : field));

it("leaves nothing of a book to the next one", () => {
  const before = new Map(fields());
  setUpReader("7", first, () => {});
  // Marks each data field, so that one which neither the reset nor the new setup writes still
  // holds the marker below.
  for (const [field] of before) useReaderStore.setState({ [field]: "of the first book" });
  tearDownReader(first);
  setUpReader("8", second, () => {});
  // Sorted because `lasting` is in alphabetical order. The exact match fails for a leftover field
  // as well as for a lasting one that was lost.
  expect(changedSince(before).sort()).toEqual(lasting.split(" "));
});

it("opens at a note's place once, and never if the book did not open", () => {
  useReaderStore.setState({ jumpPosition: { cfi: "note" } });
  setUpReader("7", first, () => {});
  expect(useReaderStore.getState().jumpPosition).toEqual({ cfi: "note" });
  tearDownReader(first);
  setUpReader("8", second, () => {});
  expect(useReaderStore.getState().jumpPosition).toBeNull();
});

it("does not mark a page for a book that was left before its bookmarks were read", async () => {
  const markPage = vi.fn();
  setUpReader("7", first, markPage);
  tearDownReader(first);
  // Waits for the second reader's bookmarks. The first reader's request began earlier, so its
  // answer has had time to arrive.
  await new Promise<void>((resolve) => setUpReader("8", second, resolve));
  expect(markPage).not.toHaveBeenCalled();
});

const say = (session: ReadingSession, event: string, fields: object) =>
  receiveMessage(JSON.stringify({ event, ...fields }), session);

it.each<[string, (session: ReadingSession) => Promise<unknown>]>([
  ["a bookmark that is being stored", () => toggleBookmark(book)],
  ["a highlight that is being stored", () => addNote(book, getNoteHighlightValue())],
  ["the note that was tapped", (session) => say(session, "click-note", { noteKey: "5" })],
  [
    "the picture that was tapped",
    (session) => say(session, "view-image", { imgSrc: "data:image/png;base64,AAAA" }),
  ],
  [
    "the hits of a search",
    async (session) => {
      // Puts the message off until the test's synchronous steps are done, so it arrives when book
      // 8 is already set up.
      await null;
      await say(session, "search-result", { searchResult: [] });
    },
  ],
])("keeps away from the next book what comes too late: %s", async (_, begin) => {
  const note = testNote({ bookKey: "7", text: "whale", key: "5" });
  await DatabaseService.saveRecord(note, "notes");
  const session = new ReadingSession(book, false);
  setUpReader("7", first, () => {});
  useReaderStore.setState({ webviewRef: session.webView, selectedText: "whale" });
  // Not awaited yet: everything up to `await end` runs in one go, before any continuation of the
  // work begun here.
  const end = begin(session);
  tearDownReader(first);
  session.close();
  setUpReader("8", second, () => {});
  // Gives the second book a state of its own, so that a late answer which hides the selection menu
  // shows up as a change.
  useReaderStore.setState({ webviewRef: createRef(), isShowSelectionMenu: true });
  const before = new Map(fields());
  await end;
  // The lasting fields are left out because setUpReader does not wait for its reads of volume and
  // brightness, which may finish meanwhile.
  expect(changedSince(before).filter((field) => !lasting.includes(field))).toEqual([]);
  expect(useManagerStore.getState().currentSheet).toBe("");
});
