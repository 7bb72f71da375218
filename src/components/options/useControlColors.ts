import { useTheme } from "expo-router/react-navigation";
import type { ColorValue } from "react-native";
import { useReaderStore } from "@/stores/readerStore";

/** The colours of a control: the theme's, or in a sheet over an open book those of its pages. */
export function useControlColors(isReaderSheet = false): Record<"text" | "background" | "faint", ColorValue> {
  const { colors } = useTheme();
  const text = useReaderStore((state) => state.textColor);
  const background = useReaderStore((state) => state.backgroundColor);
  return {
    text: (isReaderSheet && text) || colors.text,
    background: (isReaderSheet && background) || colors.card,
    faint: colors.notification,
  };
}
