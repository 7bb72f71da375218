// Shared by formats whose documents are the pages of the file.

import type { ContentsItem } from "./book";

/** The same form as in the app's own comic and PDF readers. */
export const pageHref = (index: number) => `title${index}`;

export const pageItem = (index: number): ContentsItem => ({
  label: String(index + 1),
  href: pageHref(index),
  subitems: [],
});
