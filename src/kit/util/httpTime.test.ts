import { expect, test } from "vitest";
import { parseHttpTime } from "./httpTime";

test.each([
  ["Sun, 06 Nov 1994 08:49:37 GMT", 784_111_777_000],
  ["Thu, 29 Feb 2024 23:59:59 GMT", 1_709_251_199_000],
  ["Thu, 29 Foo 2024 23:59:59 GMT", Number.NaN],
  ["120", Number.NaN],
  ["", Number.NaN],
])("%j is %d", (text, time) => {
  expect(parseHttpTime(text)).toBe(time);
});
