/*
 * Runs three built-in chapter patterns over sample lines and expects exactly the headings to
 * match.
 */
import { expect, test } from "vitest";
import { ContentRegxConfig } from "./contentRegxConfig";

test.each([
  ["Chinese novel parser", ["第一章 开始", "  第12回"], ["第一天", "他说第一章"]],
  ["English novel parser", ["Chapter 1", " PART II"], ["chapter one", "The Book"]],
  ["Number parser", ["1. The start", "12 - On", "三、出发", "4·x"], ["1984", "One. Two"]],
])("the %s finds headings", (name, headings, others) => {
  // A misspelt parser name gives an empty pattern, which matches every line, so the test fails on
  // the non-headings.
  const regex = new RegExp(ContentRegxConfig.find((parser) => parser.value === name)?.regex ?? "");

  expect([...headings, ...others].filter((line) => regex.test(line))).toEqual(headings);
});
