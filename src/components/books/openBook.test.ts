import { expect, it, vi } from "vitest";
import { Book } from "@/kit/records/records";
import { setCurrentReader } from "@/services/library/currentReader";
import { setNavigator } from "@/services/navigation";
import { useManagerStore } from "@/stores/managerStore";
import { openBook } from "./openBook";

const download = vi.hoisted(() => ({ end: (_: boolean) => {} }));
vi.mock("@/services/library/bookDownload", () => ({
  handlePrepareBook: () => new Promise((resolve) => Object.assign(download, { end: resolve })),
}));

it.each([
  ["opens a book that was fetched", null, ["/reader"]],
  ["leaves the reader alone who has begun another book meanwhile", { route: "/reader" } as const, []],
])("%s", async (_, reader, expected) => {
  const opened: string[] = [];
  useManagerStore.setState({ currentBook: new Book("other", "", "", "", "", "", "", "", 0, 0, "", "") });
  setNavigator({ push: (path) => opened.push(path), replace: () => {}, back: () => {} });
  const opening = openBook(new Book("7", "A book", "", "", "", "", "EPUB", "", 0, 0, "", ""));
  setCurrentReader(reader);
  download.end(true);
  await opening;
  expect(opened).toEqual(expected);
  expect(useManagerStore.getState().currentBook.key).toBe(reader ? "other" : "7");
  setCurrentReader(null);
});

it.each([
  ["opens from the sheet of a collection", "collectionDetailSheet", "collectionDetailSheet", ["/reader"]],
  ["takes nothing away that was begun meanwhile", "", "addNoteSheet", []],
] as const)("%s", async (_, before, after, expected) => {
  const opened: string[] = [];
  setNavigator({ push: (path) => opened.push(path), replace: () => {}, back: () => {} });
  useManagerStore.setState({ currentSheet: before });
  const opening = openBook(new Book("8", "A book", "", "", "", "", "EPUB", "", 0, 0, "", ""));
  useManagerStore.setState({ currentSheet: after });
  download.end(true);
  await opening;
  expect(opened).toEqual(expected);
  expect(useManagerStore.getState().currentSheet).toBe(expected.length > 0 ? "" : after);
});
