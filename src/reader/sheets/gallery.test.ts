/*
 * Leafs through a gallery over six chapters held in memory, and compares the pictures seen, the
 * chapters asked for and the turns of the book.
 */
import { expect, it } from "vitest";
import { Gallery } from "./gallery";

it("gathers pictures past empty chapters, up to the book's ends, and takes the book along", async () => {
  const chapters = [["a"], [], ["b", "c", "d", "e"], [], ["f"], []];
  const asked: number[] = [];
  const moves: number[] = [];
  const imagesOf = async (chapter: number) => {
    asked.push(chapter);
    // Ends a search that never stops, which would otherwise hang the test.
    if (asked.length > 20) throw new Error("It looks for ever");
    return chapters[chapter] ?? [];
  };
  const gallery = new Gallery({ chapterCount: 6, imagesOf, goTo: (chapter) => moves.push(chapter) }, 2);
  const leaf = async (by: 1 | -1, times: number) => {
    let seen = "";
    for (let turn = 0; turn < times; turn++) {
      await gallery.turnTo(gallery.shown.getState().index + by);
      const { images, first, index } = gallery.shown.getState();
      seen += images[index - first]?.source;
    }
    return seen;
  };

  await gallery.open("c");
  expect(asked).toEqual([2]);
  // The fourth step finds no picture after "f", so the index stays and "f" is seen twice.
  expect(await leaf(1, 4)).toBe("deff");
  expect(await leaf(-1, 6)).toBe("edcbaa");
  expect(asked).toEqual([2, 3, 4, 5, 1, 0]);
  // Only a picture from another chapter turns the book: "f", then "e", then "a".
  expect(moves).toEqual([4, 2, 0]);
});
