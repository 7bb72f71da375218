/*
 * Runs `toggleBookmark` on the settings and stores and checks what they hold afterwards. The
 * second test adds a bookmark, so it needs `isShowBookmark` to be false, as the first one leaves
 * it.
 */
import { expect, it } from "vitest";
import { ConfigService } from "@/kit/settings/configService";
import { useBookmarkStore } from "@/stores/bookmarkStore";
import { useReaderStore } from "@/stores/readerStore";
import { testBook } from "../../test/testRecords";
import { toggleBookmark } from "./toggleBookmark";

it("takes the bookmark away again when it is tapped twice in a moment", async () => {
  const book = testBook({ key: "7", name: "A book" });
  ConfigService.setObjectConfig("7", { chapterDocIndex: "2", count: "100" }, "recordLocation");
  // Neither call has saved anything when the other is made. The second waits in the queue, then
  // finds the first one's bookmark and deletes it.
  await Promise.all([toggleBookmark(book), toggleBookmark(book)]);
  expect(useBookmarkStore.getState().bookmarks).toEqual([]);
  expect(useReaderStore.getState().isShowBookmark).toBe(false);
});

it("marks the page on the screen while the reader only looks at a note", async () => {
  const place = {
    text: "whale",
    chapterTitle: "",
    chapterDocIndex: "5",
    chapterHref: "",
    count: "900",
    percentage: "0.5",
    cfi: "",
    page: "",
  };
  ConfigService.setObjectConfig("7", { chapterDocIndex: "2", count: "100" }, "recordLocation");
  // The visited place is in chapter 5, the recorded one in chapter 2, so the result shows which
  // was used.
  useReaderStore.setState({ visit: { place, since: 0 } });
  await toggleBookmark(testBook({ key: "7", name: "A book" }));
  const [bookmark] = useBookmarkStore.getState().bookmarks;
  expect(JSON.parse(bookmark?.cfi ?? "{}")).toEqual(place);
});
