import type { ViewStyle } from "react-native";

/** For what lies beneath another view: it keeps its layout and how far it is scrolled, and the keys pass it over. */
export const outOfReach: ViewStyle & { visibility?: "hidden" } = {
  pointerEvents: "none",
  visibility: "hidden",
};
