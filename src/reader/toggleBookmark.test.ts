import { expect, it } from "vitest";
import { Book } from "@/kit/records/records";
import { ConfigService } from "@/kit/settings/configService";
import { useBookmarkStore } from "@/stores/bookmarkStore";
import { useReaderStore } from "@/stores/readerStore";
import { toggleBookmark } from "./toggleBookmark";

it("takes the bookmark away again when it is tapped twice in a moment", async () => {
  const book = new Book("7", "A book", "", "", "", "", "EPUB", "", 0, 0, "", "");
  ConfigService.setObjectConfig("7", { chapterDocIndex: "2", count: "100" }, "recordLocation");
  await Promise.all([toggleBookmark(book), toggleBookmark(book)]);
  expect(useBookmarkStore.getState().bookmarks).toEqual([]);
  expect(useReaderStore.getState().isShowBookmark).toBe(false);
});
