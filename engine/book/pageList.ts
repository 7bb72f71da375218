// Books whose documents are the pages of their file.

import type { ContentsItem } from "./book";

/** The app's own readers of such books name a page the same way. */
export const pageHref = (index: number) => `title${index}`;

export const pageItem = (index: number): ContentsItem => ({
  label: String(index + 1),
  href: pageHref(index),
  subitems: [],
});
