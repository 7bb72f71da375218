// The cover that is drawn for a book without one.

import { useTheme } from "expo-router/react-navigation";
import { StyleSheet, Text, View } from "react-native";
import { coverColors } from "@/components/themes";
import { Picture } from "@/device/picture";
import { useT } from "@/locales/i18n";
import coverPicture from "../../../assets/covers/cover.png";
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
      <View style={[styles.corner, { backgroundColor: color }]} />
      <Picture source={coverPicture} width={COVER_WIDTH - 2} height={COVER_HEIGHT - 2} />
      <Text numberOfLines={2} style={[styles.name, { color }]}>
        {book.name}
      </Text>
      <View style={[styles.line, { backgroundColor: color }]} />
      <Text numberOfLines={1} style={[styles.author, { color }]}>
        {book.author || t("Unknown author")}
      </Text>
    </View>
  );
}

const styles = StyleSheet.create({
  cover: { width: COVER_WIDTH, height: COVER_HEIGHT, borderRadius: 2, borderWidth: 1 },
  corner: { position: "absolute", end: 10, bottom: 10, width: 65, height: 60 },
  // A second line makes it grow upwards.
  name: {
    position: "absolute",
    start: 12,
    end: 5,
    bottom: 94,
    fontSize: 12,
    lineHeight: 15,
    fontWeight: "bold",
  },
  line: { position: "absolute", start: 12, top: 39, width: 65, height: 0.5 },
  author: { position: "absolute", start: 12, end: 5, top: 42, fontSize: 10, lineHeight: 13 },
});
