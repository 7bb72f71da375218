// Compares the text catalogues with each other; the compiler compares them with the code. `extra/` holds the texts that
// are missing in the shared catalogues.

import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, it } from "vitest";
import { languages } from "./languages";

type Catalogue = Record<string, string>;

/**
 * Paths start from this folder, so the tests don't depend on the working directory.
 */
const here = import.meta.dirname;
const textOf = (name: string) => readFileSync(join(here, `${name}.json`), "utf8");
const english: Catalogue = JSON.parse(textOf("en"));
const extra: Catalogue = JSON.parse(textOf("extra/en"));

/** Texts that are missing in some of the shared catalogues and are in `extra/` for these languages. */
const collectionKeys = [
  "Add to collection",
  "Create collection",
  "Collection name",
  "Collection name is required",
  "Collection name already exists",
  "Moved from collection",
  "Edit collection",
  "Dissolve collection",
  "Delete collection",
  "This action will remove this collection, and the books inside will be moved to the recycle bin",
  "Edition successful",
  "Duplicate book",
  "Metadata",
  "Published date",
  "Modified date",
  "Identifier",
  "Subject",
  "Rights",
];
const newerKeys = [
  ...collectionKeys,
  "Layout",
  "Auto adjust screen brightness",
  "More settings",
  "Show fewer settings",
  "Text",
  "Right-to-left page turning",
  "Data management",
  "Backup library",
  "Restore library",
  "Auto clean temporary cache threshold",
  "After this option is set and when the app starts, the temporary cache will be cleared automatically if its size exceeds this threshold",
];
/**
 * The shared catalogue of each language must lack exactly these keys, and its file in `extra/`
 * must supply them. A language that is not listed may lack none.
 */
const lacking: Record<string, readonly string[]> = {
  zhTW: collectionKeys,
  slSI: newerKeys,
  ja: newerKeys,
  ko: newerKeys,
  fr: newerKeys,
};

const placeholder = /\{\{([A-Za-z]+)\}\}/g;
/**
 * Sorted, so that a translation may change the order of placeholders, but not their names or how
 * often each occurs.
 */
const placeholdersOf = (text: string) => [...text.matchAll(placeholder)].map(([, name]) => name).sort();

/**
 * Gives one message for each broken rule, so a valid text gives an empty list. The text is
 * compared with the English one, or with the key itself if neither English file has it.
 */
function faultsOf(key: string, text: string): string[] {
  const original = english[key] ?? extra[key] ?? key;
  const rules: [string, boolean][] = [
    ["has other placeholders", String(placeholdersOf(text)) !== String(placeholdersOf(original))],
    ["has a stray brace", /[{}]/.test(text.replace(placeholder, ""))],
    ["is empty", !text.trim()],
    ["has an ellipsis character", text.includes("…")],
    ["has digits of its own script", /[٠-٩۰-۹०-९๐-๙]/.test(text)],
    [
      "has lost the product's name",
      original.includes("Veldo") && !text.includes("Veldo") && !key.startsWith("By clicking"),
    ],
  ];
  return rules.filter(([, isBroken]) => isBroken).map(([rule]) => `${key}: ${rule}`);
}

it.each(languages.map(({ code }) => code))("has a valid catalogue for %s", (code) => {
  const source = textOf(code);
  const catalogue: Catalogue = JSON.parse(source);
  // JSON.parse silently keeps the last of two equal keys, so the keys are read from the source
  // text. The pattern expects each key at the start of a line.
  const written = [...source.matchAll(/^\s*("(?:[^"\\]|\\.)*"):/gm)].map(([, key = ""]) => JSON.parse(key));
  // indexOf finds the first place of a key, so only repetitions remain: "a", "b", "a" leaves the
  // second "a".
  expect(written.filter((key, at) => written.indexOf(key) !== at)).toEqual([]);

  const known = new Set([...Object.keys(english), ...Object.keys(extra)]);
  expect(Object.keys(catalogue).filter((key) => !known.has(key))).toEqual([]);
  const missing = Object.keys(english).filter((key) => !Object.hasOwn(catalogue, key));
  // This must match in both directions: once a shared catalogue gains a listed text, the test
  // fails until the key is taken off the list.
  expect(missing.sort()).toEqual([...(lacking[code] ?? [])].sort());
  expect(Object.entries(catalogue).flatMap(([key, text]) => faultsOf(key, text))).toEqual([]);
});

it.each(languages.map(({ code }) => code))("has all texts of `extra/` for %s", (code) => {
  const own: Catalogue = JSON.parse(textOf(`extra/${code}`));
  // A key that is in neither list fails as well, so no leftover texts can stay in `extra/`.
  expect(Object.keys(own).sort()).toEqual([...Object.keys(extra), ...(lacking[code] ?? [])].sort());
  expect(Object.entries(own).flatMap(([key, text]) => faultsOf(key, text))).toEqual([]);
});

it("has every error message of the account server", () => {
  const folder = join(here, "../../server");
  // Captures the reason: a double-quoted literal, or else the rest of the line. For `new
  // Refusal(404, "Not found")` it is "Not found". Calls that pass on a variable named `text` are
  // skipped.
  const refusal = /(?:new Refusal\(\s*\d+,|\bnotSetUp\()(?!\s*text\b)\s*("(?:[^"\\\n]|\\.)*"|.*)/g;
  const reasons = readdirSync(folder, { recursive: true, encoding: "utf8" })
    .filter((file) => /(?<!\.test)\.ts$/.test(file))
    .flatMap((file) => [...readFileSync(join(folder, file), "utf8").matchAll(refusal)])
    .map(([, reason = ""]) => (reason.startsWith('"') ? JSON.parse(reason) : reason));
  // Without this, a pattern that no longer matches anything would let the next check pass on an
  // empty list.
  expect(reasons.length).toBeGreaterThan(0);
  // A reason that isn't a literal is still source code here, so it is reported unless it happens
  // to be a key. Checking English is enough, as the tests above hold the other languages to the
  // same keys.
  expect(
    reasons.filter((reason) => !Object.hasOwn(english, reason) && !Object.hasOwn(extra, reason)),
  ).toEqual([]);
});
