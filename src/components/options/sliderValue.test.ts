/*
 * Checks the slider's arithmetic without rendering it: rounding, limits, the smaller steps below
 * zero and the stored text.
 */
import { expect, it } from "vitest";
import { neighbourOf, normalise, storedValue, valueAt } from "./sliderValue";

const tenths = { minValue: 0.1, maxValue: 2, step: 0.1 };
const margins = { minValue: -10, maxValue: 80, step: 5, stepBelowZero: 1 };

// At 0.08 of the margins' 90 units, the position is -10 + 7.2 = -2.8. That is below zero, so steps
// of 1 apply and the result is -3.
it.each([
  ["a tenth less is no long fraction", normalise(0.4 - 0.1, tenths), 0.3],
  ["the buttons stop at the end", normalise(83, margins), 80],
  ["steps count from the lower end", valueAt(0.5, margins), 35],
  ["steps can be smaller below zero", neighbourOf(0, -1, margins), -1],
  ["they lead back to zero", neighbourOf(-1, 1, margins), 0],
  ["above zero they are whole", neighbourOf(0, 1, margins), 5],
  ["a drag meets the small ones, too", valueAt(0.08, margins), -3],
  ["a drag beyond the end stays in the range", valueAt(1.3, tenths), 2],
])("%s", (_rule, value, expected) => expect(value).toBe(expected));

// Only the page gap is adjusted; other settings keep odd values.
it("rounds an odd gap between pages down to an even one", () => {
  expect(storedValue("pageGap", 61)).toBe("60");
  expect(storedValue("fontSize", 61)).toBe("61");
});
