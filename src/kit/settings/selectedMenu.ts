// The items of the menu for selected text, and the user's choice and order of them.

export const SelectedMenuConfig = [
  { key: "note", name: "Note", icon: "edit-3", iconType: "feather", defaultVisible: true },
  { key: "highlight", name: "Highlight", icon: "droplet", iconType: "feather", defaultVisible: true },
  { key: "copy", name: "Copy", icon: "copy", iconType: "feather", defaultVisible: true },
  { key: "share", name: "Share", icon: "compass", iconType: "feather", defaultVisible: true },
  { key: "dictionary", name: "Dictionary", icon: "book", iconType: "feather", defaultVisible: true },
  { key: "translate", name: "Translate", icon: "translate", iconType: "material", defaultVisible: true },
  { key: "read-from-here", name: "Speak", icon: "headphones", iconType: "feather", defaultVisible: false },
  { key: "ask-ai", name: "Ask AI", icon: "zap", iconType: "feather", defaultVisible: false },
] as const;

export type SelectedMenuItem = (typeof SelectedMenuConfig)[number];

export const maxMenuItems = 6;

export interface MenuLayout {
  /** The keys of all items, including hidden ones. */
  order: readonly string[];
  hidden: readonly string[];
}

export const menuItemOf = (key: string) => SelectedMenuConfig.find((item) => item.key === key);

/** Builds the layout from the two stored lists. Items that are missing in them come last. */
export function readMenuLayout(sorted: readonly string[], hidden: readonly string[]): MenuLayout {
  const unwanted = SelectedMenuConfig.filter(({ defaultVisible }) => !defaultVisible).map(({ key }) => key);
  return {
    order: [...new Set([...sorted, ...SelectedMenuConfig.map(({ key }) => key)])],
    hidden: hidden.length > 0 ? hidden : unwanted,
  };
}

export const enabledItems = ({ order, hidden }: MenuLayout) => order.filter((key) => !hidden.includes(key));
