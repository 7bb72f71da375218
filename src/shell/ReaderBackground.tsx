// What lies behind the readers' pages: the user's colour or picture, up to the edges of the screen.

import { usePathname } from "expo-router";
import { useTheme } from "expo-router/react-navigation";
import { type ColorValue, Image, type ImageSourcePropType, StyleSheet } from "react-native";
import { documentDirectory, files } from "@/device/files";
import { BackgroundImageConfig } from "@/reader/optionTables";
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

export function ReaderBackground() {
  const path = usePathname();
  const name = useReaderStore((state) => state.backgroundImage);
  const source = path === "/reader" && name ? pictureOf(name) : undefined;
  return source ? <Image source={source} resizeMode="cover" style={StyleSheet.absoluteFill} alt="" /> : null;
}

/** The names of the built-in pictures are short, those of the user's own are long. */
function pictureOf(name: string): ImageSourcePropType | undefined {
  if (name.length <= 10) return BackgroundImageConfig.find((picture) => picture.name === name)?.uri;
  return { uri: files.pageAddress(files.join(documentDirectory, "background", name)) };
}
