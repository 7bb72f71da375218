import { expect, test } from "vitest";
import { parseInSlices, parseJson } from "./json";

const long = "x".repeat(300_000);
const entries = Object.fromEntries(
  Array.from({ length: 9_000 }, (_, at) => [`a.b.${at}`, { operation: "save", time: at }]),
);

test.each([
  ["a journal", entries],
  ["a key that looks like an end", { [`${long}},`]: { a: 1 }, b: { c: 2 } }],
  ["objects further down", { a: { long, b: { c: 1 }, d: { e: 2 } }, f: {} }],
  ["a text that holds JSON", { config: JSON.stringify(entries), more: { __proto__x: 1 } }],
  ["a list of objects", [{ long }, { a: 1 }, "b"]],
  ["no object", 7],
])("parses a large text correctly: %s", async (_, value) => {
  for (const text of [JSON.stringify(value), JSON.stringify(value, null, 2)]) {
    expect(await parseInSlices(text)).toEqual(value);
  }
});

test("truncated JSON gives undefined", async () => {
  const text = JSON.stringify(entries);
  for (const end of [0, 1, 150_000, 250_000, text.length - 1]) {
    expect(await parseInSlices(text.slice(0, end))).toBeUndefined();
  }
  expect(await parseInSlices(`${text}}`)).toBeUndefined();
});

const many = 2_000_000;

test("refuses millions of lists within each other, which would take a minute", async () => {
  const lists = "[".repeat(many) + "]".repeat(many);
  expect(parseJson(lists)).toBeUndefined();
  expect(await parseInSlices(`{"a":{},"b":${lists}}`)).toBeUndefined();
});

test("reads a long text with many brackets in its words", () => {
  const value = { a: '\\"['.repeat(many), "c\\": "{".repeat(many), d: Array(many).fill([]) };
  expect(parseJson(JSON.stringify(value))).toEqual(value);
});
