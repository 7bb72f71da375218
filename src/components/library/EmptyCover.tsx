// The cover that is drawn for a book without one.

import { useTheme } from "expo-router/react-navigation";
import { Image, StyleSheet, Text, View } from "react-native";
import { coverColors } from "@/components/themes";
import { useT } from "@/locales/i18n";
import cornerPicture from "../../../assets/covers/cover.png";
import spinePicture from "../../../assets/covers/spine.png";
import { getCoverTheme } from "./coverTheme";

interface EmptyCoverProps {
  book: { name: string; author: string; format: string };
  /** Drawn smaller or larger about its centre; it takes the same room. */
  scale?: number;
}

export const COVER_WIDTH = 90;
export const COVER_HEIGHT = 130;

export function EmptyCover({ book, scale = 1 }: EmptyCoverProps) {
  const t = useT();
  const { colors } = useTheme();
  const { backgroundColor, color } = coverColors[getCoverTheme(book.format)];
  // Part of the picture: the texts keep their size whatever the app's font size is.
  return (
    <View
      aria-hidden
      style={[
        styles.cover,
        { backgroundColor, borderColor: colors.border },
        scale !== 1 && { transform: [{ scale }] },
      ]}
    >
      <Image source={spinePicture} resizeMode="stretch" style={styles.spine} />
      <View style={styles.band}>
        <Text numberOfLines={2} style={[styles.name, { color }]}>
          {book.name}
        </Text>
      </View>
      <View style={[styles.line, { backgroundColor: color }]} />
      <Text numberOfLines={1} style={[styles.author, { color }]}>
        {book.author || t("Unknown author")}
      </Text>
      <View style={[styles.corner, { backgroundColor: color }]}>
        <Image source={cornerPicture} style={styles.picture} />
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  cover: { width: COVER_WIDTH, height: COVER_HEIGHT, borderRadius: 2, borderWidth: 1, overflow: "hidden" },
  spine: { position: "absolute", start: 0, top: 0, width: 7, height: "100%" },
  band: { height: 24, marginTop: 10, marginStart: 12, marginEnd: 5, justifyContent: "flex-end" },
  name: { fontSize: 12, lineHeight: 15, fontWeight: "bold" },
  line: { width: 65, height: 0.5, marginTop: 5, marginStart: 12 },
  author: { fontSize: 10, lineHeight: 13, marginTop: 2, marginStart: 12, marginEnd: 5 },
  corner: { position: "absolute", end: 10, bottom: 10, width: 65, height: 60 },
  picture: { width: 60, height: 60 },
});
