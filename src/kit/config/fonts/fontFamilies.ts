// The catalogue of web font families, and how it is narrowed. Its rows are made by `scripts/build-font-table.mjs`.

import { assetDirectory, files } from "@/device/storage/files";
import languagesOfSubsets from "./languagesOfSubsets.json";

export interface FontFamily {
  family: string;
  subsets: string[];
  category: string;
}

export const loadFontFamilyCatalogue = async (): Promise<FontFamily[]> =>
  JSON.parse(await files.readText(files.join(assetDirectory, "lib", "font-families.txt")));

/** A language stands for the subset that writes it. */
export const FontLanguageSubsets = Object.entries(languagesOfSubsets).flatMap(([value, labels]) =>
  labels.map((label) => ({ label, value })),
);

export const fontTypes = ["Sans-Serif", "Monospace", "Serif", "Handwriting", "Display"].map((value) => ({
  label: value,
  value,
}));

/** What is empty lets everything pass. */
export interface FamilyFilter {
  search: string;
  subset: string;
  type: string;
}

/** A search looks through all families, whatever the filters say. */
export function filterFamilies(
  all: readonly FontFamily[],
  { search, subset, type }: FamilyFilter,
): FontFamily[] {
  if (search) return all.filter(({ family }) => family.toLowerCase().includes(search.toLowerCase()));
  return all.filter(
    ({ subsets, category }) =>
      (!type || category === type.toLowerCase()) && (!subset || subsets.includes(subset)),
  );
}
