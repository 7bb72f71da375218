/*
 * Checks that translucent colours are mixed with a white background and that unreadable ones give
 * the background itself.
 */
import { expect, it } from "vitest";
import { blendWithBackground } from "./colors";

// Half-transparent black gives 127.5 per channel, rounded to 128, which is 80 in hex.
it.each([
  ["rgba(0, 0, 0, 0.5)", "#808080"],
  ["rgba(255, 0, 0, 0.25)", "#FFBFBF"],
  ["rgba(44,47,49,1)", "#2C2F31"],
  ["rgba(1,2,3,0)", "#FFFFFF"],
  ["#0a0b0c", "#0A0B0C"],
  ["", "#FFFFFF"],
])("flattens '%s' over white", (color, expected) => {
  expect(blendWithBackground(color, "#ffffff")).toBe(expected);
});
