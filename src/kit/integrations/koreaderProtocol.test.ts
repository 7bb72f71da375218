/*
 * Checks that a scheme is added only where none was typed, and that 45 is read as a percentage
 * while 1 stays whole and 150 is capped.
 */
import { expect, test } from "vitest";
import { normalizeKOReaderPercentage, normalizeKOReaderUrl } from "./koreaderProtocol";

test.each([
  [" sync.example.org// ", "https://sync.example.org"],
  ["HTTP://10.0.0.2:7200/", "HTTP://10.0.0.2:7200"],
  ["  ", ""],
])("the server address %j", (typed, address) => {
  expect(normalizeKOReaderUrl(typed)).toBe(address);
});

test.each([
  [45, 0.45],
  ["0.45", 0.45],
  [1, 1],
  [150, 1],
  [-3, 0],
  ["abc", 0],
  ["", 0],
  [undefined, 0],
])("the progress %j", (sent, fraction) => {
  expect(normalizeKOReaderPercentage(sent)).toBe(fraction);
});
