/*
 * Checks that button ids missing from the stored order are appended, and that sorting leaves
 * hidden ones in place.
 */
import { expect, it } from "vitest";
import { orderFloatingButtons, sortVisibleButtons } from "./floatingButtons";

it("adds the buttons that are missing in the stored order", () => {
  expect(orderFloatingButtons(["ai-tool", "exit"])).toEqual([
    "ai-tool",
    "exit",
    "bookmark",
    "text-to-speech",
  ]);
});

it("keeps the positions of hidden buttons when the visible ones are sorted", () => {
  const hidden = new Set(["exit", "text-to-speech"]);
  // Slots 0 and 3 are visible, so they take "ai-tool" and "bookmark" in turn.
  const order = sortVisibleButtons(orderFloatingButtons([]), hidden, ["ai-tool", "bookmark"]);
  expect(order).toEqual(["ai-tool", "exit", "text-to-speech", "bookmark"]);
});
