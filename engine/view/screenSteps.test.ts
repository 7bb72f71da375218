/*
 * Walks `screenStep` through columns of pages built from their heights, forward to exact stops and
 * then back to the top, where each step must move but skip nothing.
 */
import { expect, it } from "vitest";
import { screenStep } from "./screenSteps";

const pages = (...heights: number[]) => spaced(10, heights);

const spaced = (gap: number, heights: number[]) => {
  // Starting one gap before zero puts the first page at 0.
  let end = -gap;
  return heights.map((height) => {
    const start = end + gap;
    end = start + height;
    return { start, end };
  });
};

it.each([
  ["one a screen", pages(780, 780, 780), [790, 1580]],
  ["two and a half a screen", pages(300, 300, 300, 300, 300, 300), [620, 1240]],
  ["higher than the screen", pages(1000, 1000), [770, 1010, 1780]],
])("stops where pages begin: %s", (_, all, tops) => {
  let top = 0;
  for (const next of tops) {
    top = screenStep(all, top, 800, 1);
    expect(top).toBe(next);
  }
  // Going back must not skip anything either.
  while (top > 0) {
    const before = screenStep(all, top, 800, -1);
    expect(top - before).toBeLessThanOrEqual(801);
    expect(before).toBeLessThan(top);
    top = before;
  }
});

it("goes back to the start of a page that fills the screen, however far apart the pages are", () => {
  const slides = spaced(60, [800, 800, 800]);
  // From 1720, what lies above ends at 1660, so the page at 860 still fits; counting the gap of 60
  // would rule it out.
  expect([1720, 860].map((top) => screenStep(slides, top, 800, -1))).toEqual([860, 0]);
});
