/*
 * Checks where the menu lands for selections at the edges of a page, across pages, on a spread and
 * on a zoomed page, each case changing only a few values of one common selection.
 */
import { expect, it } from "vitest";
import { menuPlace } from "./menuPlace";

/**
 * On the plain phone the menu stands at 300 - 60 = 240, and its left edge at 150 + 20 + (60 - 330)
 * / 2 = 35.
 */
const word = { top: 300, left: 150, width: 60, height: 20, screenWidth: 360, sectionHeight: 760 };
const unzoomed = { chapterDocIndex: 0, scale: 1, offsetTop: 0, offsetLeft: 0 };
const phone = { window: { width: 400, height: 800 }, mode: "single", isPaginated: false, margin: 0 } as const;
const spread = { window: { width: 1280, height: 800 }, mode: "double", isPaginated: true } as const;

it.each([
  ["above a word", {}, {}, [35, 240]],
  ["below a word of the first line", { top: 0, left: 0 }, {}, [0, 45]],
  ["within the window at the last word", { top: 740, left: 300 }, {}, [70, 640]],
  ["where the page's margin has moved the word", {}, { margin: 30 }, [65, 270]],
  ["at the foot of a page that the selection runs over", { width: 700 }, {}, [35, 680]],
  ["on the right one of two fixed pages", { chapterDocIndex: 1, screenWidth: 1240 }, spread, [655, 240]],
  [
    "by a word of a zoomed page",
    { scale: 2, offsetTop: 200, offsetLeft: 80 },
    { isPaginated: true },
    [35, 140],
  ],
])("stands %s", (_, selection, surroundings, place) => {
  const { left, top } = menuPlace({ ...word, ...unzoomed, ...selection }, { ...phone, ...surroundings });
  expect([left, top]).toEqual(place);
});
