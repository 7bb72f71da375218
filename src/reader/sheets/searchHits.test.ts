/*
 * Checks how excerpts are split, which place a hit leads to and which hit the list opens at. The
 * hits are bare objects whose `cfi` holds a place as JSON.
 */
import { expect, it } from "vitest";
import { nearestHit, placeOfHit, splitAtTerm } from "./searchHits";

const hit = (place: object) => ({ excerpt: "", cfi: JSON.stringify(place) });

it("finds a term as plain text, in any letter case", () => {
  expect(splitAtTerm("C++ (c++) cc", "c++")).toEqual(["", "C++", " (", "c++", ") cc"]);
});

it("keeps the offset of a hit that has no other name for its place", () => {
  expect(placeOfHit(hit({ count: "7", cfi: "" })).count).toBe("7");
  expect(placeOfHit(hit({ count: "7", cfi: "epubcfi(/6/2!/4)" })).count).toBe("ignore");
});

// An empty place gives NaN, which is not below 0, so hit 0 already counts as reached.
it.each([
  [{}, 0],
  [{ chapterDocIndex: "2", count: "100" }, 2],
  [{ chapterDocIndex: "11", count: "0" }, 3],
])("opens the list from %o at hit %i", (place, at) => {
  // Compared as text, "99" would come after "100", and hit 1 would win over hit 2.
  const hits = [
    ["0", "500"],
    ["2", "99"],
    ["2", "1000"],
    ["10", "0"],
  ];
  expect(
    nearestHit(
      hits.map(([chapterDocIndex, count]) => hit({ chapterDocIndex, count })),
      place,
    ),
  ).toBe(at);
});
