/*
 * Draws pictures from functions that colour each point, and checks that photos are cut out of
 * white, drawings are not, and a scan's paper is told by its tint.
 */
import { expect, it } from "vitest";
import { cutOut, hasOneTint } from "./paper";

const edge = 100;
type Colour = [red: number, green: number, blue: number];
const white: Colour = [255, 255, 255];

/** Coordinates are from -1 to 1. */
function picture(colourAt: (x: number, y: number) => Colour): Uint8ClampedArray {
  const at = (i: number) => (2 * i) / (edge - 1) - 1;
  return Uint8ClampedArray.from(
    Array.from({ length: edge * edge }, (_, i) => [
      ...colourAt(at(i % edge), at(Math.floor(i / edge))),
      255,
    ]).flat(),
  );
}

/**
 * Red runs from 30 to 210 and green from 20 to 200, giving many shades, while blue at 60 keeps
 * them all from counting as paper.
 */
const shaded = (x: number, y: number): Colour => [120 + 90 * x, 110 + 90 * y, 60];
const oval = (x: number, y: number) => Math.hypot(x, y) < 0.95;

it("finds the outline of a photo, and what shows through it", () => {
  // Reverses `at`: 0.5 becomes pixel 74. Without an outline it gives undefined, which fails the
  // comparison.
  const opacityAt = (shape: Uint8ClampedArray | undefined, x: number, y: number) =>
    shape?.[Math.round(((y + 1) * (edge - 1)) / 2) * edge + Math.round(((x + 1) * (edge - 1)) / 2)];
  const whole = cutOut(
    picture((x, y) => (oval(x, y) ? shaded(x, y) : white)),
    edge,
  );
  expect([opacityAt(whole, -0.9, -0.9), opacityAt(whole, 0, 0), opacityAt(whole, 0.5, 0.5)]).toEqual([
    0, 255, 255,
  ]);
  // The white middle covers about 13% of the picture, well over the 1% that a hole needs.
  const ring = cutOut(
    picture((x, y) => (oval(x, y) && Math.hypot(x, y) > 0.4 ? shaded(x, y) : white)),
    edge,
  );
  expect([opacityAt(ring, -0.9, -0.9), opacityAt(ring, 0, 0), opacityAt(ring, 0.5, 0.5)]).toEqual([
    0, 0, 255,
  ]);
});

// On a dark page, their dark letters and lines would be lost without the paper.
it.each([
  ["a logo", (x, y) => (oval(x, y) ? [200, 30, 30] : white)],
  [
    "a photo with a label",
    (x, y) =>
      Math.hypot(x, y + 0.3) < 0.6
        ? shaded(x, y)
        : y > 0.6 && y < 0.8 && Math.abs(x) < 0.6
          ? [0, 0, 0]
          : white,
  ],
  ["lines", (x, y) => (oval(x, y) && Math.abs((x * 10) % 1) < 0.3 ? shaded(x, y) : white)],
  ["a blank", () => white],
] satisfies [string, (x: number, y: number) => Colour][])("leaves the paper around %s", (_, colourAt) => {
  // The logo has one shade, the label and lines leave no part with 97% of the area, and the blank
  // has no part.
  expect(cutOut(picture(colourAt), edge)).toBeUndefined();
});

it("knows the paper of a scan by its tint, also where it is shaded or written on", () => {
  const yellow = (x: number, y: number): Colour => {
    // The dark stripes cover only about 30%, so the lighter paper decides the usual tint.
    const shade = 0.9 + 0.1 * y - (Math.abs(x * 8) % 1 > 0.7 ? 0.5 : 0);
    return [235 * shade, 225 * shade, 200 * shade];
  };
  expect(hasOneTint(picture(yellow))).toBe(true);
  // Red and blue each vary by 100 against green, so only about 4% of the pixels are near the usual
  // tint.
  expect(hasOneTint(picture((x, y) => [200 + 50 * x, 210, 200 + 50 * y]))).toBe(false);
});
