/*
 * Checks the downloadable fonts, whose names and styles are derived from file names, and the
 * filter for the web font catalogue, which runs on a small sample instead of the real file.
 */
import { expect, it } from "vitest";
import { featuredFamilies } from "./featuredFonts";
import { filterFamilies } from "./fontFamilies";

it("lists 90 files in 20 families, with those for the interface language's script first", () => {
  // Positions 0 and 19 are the first and last of 20 families, enough to show which script leads.
  const ends = (lang?: string) => [0, 19].map((at) => featuredFamilies(lang)[at]?.name);
  expect([ends("zhTW"), ends()]).toEqual([
    ["LXGW Wenkai", "Ubuntu"],
    ["EB Garamond", "Hui Wen Fangsong"],
  ]);
  // The set drops repeated URLs, so two rows for one file would lower the count.
  expect(new Set(featuredFamilies().flatMap(({ rows }) => rows.map(({ url }) => url))).size).toBe(90);
});

it.each([
  ["Poppins-ExtraBoldItalic", "Poppins", "ExtraBold Italic"],
  ["Roboto-Italic", "Roboto", "Italic"],
  ["Lora-Italic-VF", "Lora", "Italic"],
  ["NotoSerifJP-VF", "Noto Serif JP", "Regular"],
  ["LXGWWenKaiMono-Light", "LXGW Wenkai", "Mono Light"],
  ["HuiWenZhengKai", "Hui Wen Zhengkai", "Regular"],
])("names the file %s", (id, fontName, style) => {
  const rows = featuredFamilies().flatMap((family) => family.rows);
  expect(rows.find((row) => row.id === id)).toMatchObject({ fontName, style });
});

it.each([
  [{ type: "Serif" }, ["Lora", "Shippori"]],
  [{ type: "Serif", subset: "japanese" }, ["Shippori"]],
  [{ search: "RO", subset: "japanese" }, ["Roboto"]],
])("narrows the families by %o", (filter, expected) => {
  // Roboto is "sans-serif", so the type "Serif" must match the whole category and not a part of
  // it. The search "RO" finds Roboto even though it has no Japanese subset, because a search
  // ignores the filters.
  const all = [
    { family: "Roboto", subsets: ["latin"], category: "sans-serif" },
    { family: "Lora", subsets: ["latin"], category: "serif" },
    { family: "Shippori", subsets: ["japanese", "latin"], category: "serif" },
  ];
  const found = filterFamilies(all, { search: "", subset: "", type: "", ...filter });
  expect(found.map(({ family }) => family)).toEqual(expected);
});
