// The highlight styles, and the preset colours for each.

import type { TextKey } from "@/locales/textKey";

export type HighlightStyleType = "background" | "underline" | "strikethrough" | "wavy";

export const HighlightStyleTypes: readonly Readonly<{ value: HighlightStyleType; label: TextKey }>[] = [
  { value: "background", label: "Highlight background" },
  { value: "underline", label: "Underline" },
  { value: "strikethrough", label: "Strikethrough" },
  { value: "wavy", label: "Wavy underline" },
];

const lineColors = ["#FF0000", "#60A5FA", "#FF9900", "#2EFF2E"] as const;

export const HighlightPresetColors: Readonly<
  Record<HighlightStyleType, readonly [string, string, string, string]>
> = {
  background: ["#F3C9C9", "#FEF3CD", "#CEFACD", "#CDE9FA"],
  underline: lineColors,
  strikethrough: lineColors,
  wavy: lineColors,
};
