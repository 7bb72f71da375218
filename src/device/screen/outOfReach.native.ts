import type { ViewStyle } from "react-native";

/** For what lies beneath another view: it keeps its layout and how far it is scrolled. */
export const outOfReach: ViewStyle = { pointerEvents: "none", opacity: 0 };
