/*
 * Checks when `openBook` may still show the reader after waiting for a book's file. The download
 * is replaced by a promise that each case ends by hand, so the case can change the reader or the
 * open sheet while `openBook` waits. The paths pushed to a fake navigator and the manager store
 * then show whether the book was opened.
 */
import { expect, it, vi } from "vitest";
import { setCurrentReader } from "@/services/library/currentReader";
import { setNavigator } from "@/services/navigation";
import { useManagerStore } from "@/stores/managerStore";
import { testBook } from "../../../test/testRecords";
import { openBook } from "./openBook";

/**
 * Vitest moves `vi.mock` above the imports, so the object its factory uses has to be hoisted too.
 * Each call of the mock replaces `end` with the resolver of its own promise.
 */
const download = vi.hoisted(() => ({ end: (_: boolean) => {} }));
vi.mock("@/services/library/bookDownload", () => ({
  handlePrepareBook: () => new Promise((resolve) => Object.assign(download, { end: resolve })),
}));

it.each([
  ["opens a book that was fetched", null, ["/reader"]],
  ["leaves the reader alone who has begun another book meanwhile", { route: "/reader" } as const, []],
])("%s", async (_, reader, expected) => {
  const opened: string[] = [];
  useManagerStore.setState({ currentBook: testBook({ key: "other" }) });
  setNavigator({ push: (path) => opened.push(path), replace: () => {}, back: () => {} });
  // Without an `await`, `openBook` runs up to the download and has already noted the open sheet.
  // What follows therefore happens during the wait.
  const opening = openBook(testBook({ key: "7", name: "A book" }));
  setCurrentReader(reader);
  download.end(true);
  await opening;
  expect(opened).toEqual(expected);
  expect(useManagerStore.getState().currentBook.key).toBe(reader ? "other" : "7");
  // The current reader is shared by all cases. If it stayed set, the later ones would count as
  // other work and open nothing.
  setCurrentReader(null);
});

it.each([
  ["opens from the sheet of a collection", "collectionDetailSheet", "collectionDetailSheet", ["/reader"]],
  ["takes nothing away that was begun meanwhile", "", "addNoteSheet", []],
] as const)("%s", async (_, before, after, expected) => {
  const opened: string[] = [];
  setNavigator({ push: (path) => opened.push(path), replace: () => {}, back: () => {} });
  // The sheet that was open at the start does not count as other work, but a different one does.
  // Opening a book also closes the sheet, hence the empty name expected in the first case.
  useManagerStore.setState({ currentSheet: before });
  const opening = openBook(testBook({ key: "8", name: "A book" }));
  useManagerStore.setState({ currentSheet: after });
  download.end(true);
  await opening;
  expect(opened).toEqual(expected);
  expect(useManagerStore.getState().currentSheet).toBe(expected.length > 0 ? "" : after);
});
