// The four tabs in their usual order. The title names a tab in the user's own order and is also the key of its label.

export const TabConfig = [
  { name: "index", title: "Home" },
  { name: "shelf", title: "Shelf" },
  { name: "note", title: "Note" },
  { name: "setting", title: "Setting" },
] as const;

export type Tab = (typeof TabConfig)[number];

/** Where the app starts: the first tab of the user's order, which is empty until there is one. */
export const landingPath = ([first = "Home"]: readonly string[]): string =>
  first === "Home" ? "/" : `/${first.toLowerCase()}`;
