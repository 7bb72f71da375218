// What lies behind the readers' pages: the user's colour or picture, up to the edges of the screen.

import { usePathname } from "expo-router";
import { useTheme } from "expo-router/react-navigation";
import type { ColorValue } from "react-native";
import { ReaderPicture } from "@/reader/ReaderPicture";
import { useReaderStore } from "@/stores/readerStore";

const readerPaths = ["/reader", "/pdf-reader", "/comic-reader"];

/** The colour behind the open screen. */
export function useScreenBackground(): ColorValue {
  const path = usePathname();
  const { colors } = useTheme();
  const color = useReaderStore((state) => state.backgroundColor);
  const hasPicture = useReaderStore((state) => state.backgroundImage !== "");
  if (!readerPaths.includes(path)) return colors.background;
  if (hasPicture && path === "/reader") return "transparent";
  return color || colors.background;
}

/** Reaches to the edges that the app's screens leave free. */
export function ReaderBackground() {
  return usePathname() === "/reader" ? <ReaderPicture /> : null;
}
