// The picture that the user chose to lie behind the page.

import { Image, type ImageSourcePropType, StyleSheet } from "react-native";
import { BackgroundImageConfig } from "@/components/options/optionTables";
import { documentDirectory, files } from "@/device/files";
import { useReaderStore } from "@/stores/readerStore";

export function ReaderPicture() {
  const name = useReaderStore((state) => state.backgroundImage);
  const source = name ? pictureOf(name) : undefined;
  return source ? <Image source={source} resizeMode="cover" style={StyleSheet.absoluteFill} alt="" /> : null;
}

/** The names of the built-in pictures are short, those of the user's own are long. */
function pictureOf(name: string): ImageSourcePropType | undefined {
  if (name.length <= 10) return BackgroundImageConfig.find((picture) => picture.name === name)?.uri;
  return { uri: files.pageAddress(files.join(documentDirectory, "background", name)) };
}
