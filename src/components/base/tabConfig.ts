// The four tabs in their default order. The user's order is stored as a list of titles, which are also the text keys of
// the labels.

export const TabConfig = [
  { name: "index", title: "Home" },
  { name: "shelf", title: "Shelf" },
  { name: "note", title: "Note" },
  { name: "setting", title: "Setting" },
] as const;

export type Tab = (typeof TabConfig)[number];

/** The path of the start screen: the first tab in the user's order, or Home if no order is stored. */
export const landingPath = ([first = "Home"]: readonly string[]): string =>
  first === "Home" ? "/" : `/${first.toLowerCase()}`;
