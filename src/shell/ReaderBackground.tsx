// The background behind the readers, up to the edges of the screen: the user's colour or image.

import { usePathname } from "expo-router";
import { useTheme } from "expo-router/react-navigation";
import type { ColorValue } from "react-native";
import { readerPaths } from "@/components/sheets/loginVisit";
import { PageBackgroundImage } from "@/reader/PageBackgroundImage";
import { useReaderStore } from "@/stores/readerStore";

/** The background colour for the current screen. */
export function useScreenBackground(): ColorValue {
  const path = usePathname();
  const { colors } = useTheme();
  const color = useReaderStore((state) => state.backgroundColor);
  const hasPicture = useReaderStore((state) => state.backgroundImage !== "");
  if (!readerPaths.includes(path)) return colors.background;
  if (hasPicture && path === "/reader") return "transparent";
  return color || colors.background;
}

/** Also covers the safe area insets, which the screens leave free. */
export function ReaderBackground() {
  return usePathname() === "/reader" ? <PageBackgroundImage /> : null;
}
