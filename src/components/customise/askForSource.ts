// Asks whether to add a file of this device or a featured one from the storage server.

import { i18n } from "@/locales/i18n";
import { navigation } from "@/services/navigation";
import { openListSheet } from "../sheets/sheetRequests";

const sources = {
  fonts: {
    title: "Select font source",
    target: "selectFontSource",
    local: "Add local fonts",
    featured: "Download featured fonts",
    route: "/featured-font",
  },
  backgrounds: {
    title: "Select background source",
    target: "selectBackgroundSource",
    local: "Add local backgrounds",
    featured: "Download featured backgrounds",
    route: "/featured-bg",
  },
} as const;

/** `parameters` are those of the screen for downloads. */
export async function askForSource(
  kind: keyof typeof sources,
  importLocal: () => void,
  parameters?: Record<string, string>,
): Promise<void> {
  const { title, target, local, featured, route } = sources[kind];
  const list = [
    { label: local, value: "local" },
    { label: featured, value: "featured" },
  ];
  const answer = await openListSheet({ title: i18n.t(title), list, target, height: 300 });
  if (answer?.value === "featured") navigation.push(route, parameters);
  // Phones can only show the file picker after the sheet has closed.
  if (answer?.value === "local") setTimeout(importLocal, 500);
}
