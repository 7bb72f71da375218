/*
 * Passes short made-up sources to `findViolations` and compares how many messages come back, not
 * their wording. The paths need not exist, because the rules work on the strings alone.
 */
import { expect, it } from "vitest";
import { findViolations } from "./houseRules.mjs";

// The row with 4 breaks one phone rule per statement: `toSorted`, `map` on an iterator,
// `Intl.Segmenter` and the `v` flag. The last row holds similar calls that are allowed.
it.each([
  ["src/kit/util/a.ts", 'import { s } from "@/stores/managerStore";', 1],
  ["src/kit/util/a.ts", 'const s = await import("../../services/toast");', 1],
  ["src/stores/a.ts", 'import type { A } from "@/kit/util/a";', 0],
  ["src/shell/A.tsx", 'import { host } from "@/device/host/host";', 1],
  ["src/device/a.ts", 'import { host } from "./host";', 0],
  ["src/kit/sync/a.ts", 'import type { TextKey } from "@/locales/textKey";', 0],
  ["src/kit/text/a.ts", 'import { b } from "../util/b";', 1],
  ["engine/a.ts", 'import { b } from "../src/kit/util/b";', 1],
  ["src/reader/a.ts", 'import { b } from "@engine/reader";', 1],
  ["src/kit/a.ts", "list.toSorted(); map.keys().map(f); new Intl.Segmenter(); text.match(/\\p{L}/gv);", 4],
  ["src/device/a.native.ts", "signal?.throwIfAborted();", 1],
  ["src/kit/a.ts", "Object.keys(a).map(f); [...map.keys()].map(f); new Intl.Collator();", 0],
])("%s with %s breaks %i rules", (file, source, count) => {
  expect(findViolations(file, source)).toHaveLength(count);
});
