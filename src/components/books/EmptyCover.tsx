// The generated cover for a book without one.

import { useTheme } from "expo-router/react-navigation";
import { StyleSheet, Text, View } from "react-native";
import { Picture } from "@/device/pictures/picture";
import { textRoom } from "@/device/screen/textRoom";
import { useT } from "@/locales/i18n";
import { useCoversKnown } from "@/stores/libraryFiles";
import { coverColors } from "../base/themes";
import { coverArt } from "./coverArt";
import { getCoverTheme } from "./coverTheme";
import { coverTitle } from "./coverTitle";

interface EmptyCoverProps {
  book: { name: string; author: string; format: string };
  /** Scales the drawing around its centre without changing the layout. */
  scale?: number;
}

export const COVER_WIDTH = 90;
export const COVER_HEIGHT = 130;

export function EmptyCover({ book, scale = 1 }: EmptyCoverProps) {
  const t = useT();
  const { colors } = useTheme();
  // Waits until the covers are loaded, so that covers do not change visibly while the app starts.
  const isKnown = useCoversKnown();
  const palette = getCoverTheme(book.format);
  const { color } = coverColors[palette];
  const title = coverTitle(book.name);
  // The texts are part of the cover image, so they ignore the app's font size.
  return (
    <View
      aria-hidden
      style={[styles.cover, !isKnown && styles.unseen, scale !== 1 && { transform: [{ scale }] }]}
    >
      <Picture
        source={coverArt(palette)}
        width={COVER_WIDTH}
        height={COVER_HEIGHT}
        radius={2}
        border={String(colors.border)}
      />
      <Text
        numberOfLines={title.lines}
        style={[textRoom(title.lines), styles.name, { color, fontSize: title.fontSize }]}
      >
        {title.text}
      </Text>
      <Text numberOfLines={1} style={[textRoom(1), styles.author, { color }]}>
        {book.author || t("Unknown author")}
      </Text>
    </View>
  );
}

const styles = StyleSheet.create({
  cover: { width: COVER_WIDTH, height: COVER_HEIGHT },
  unseen: { opacity: 0 },
  // Anchored at the bottom, so a second line grows upwards.
  name: {
    position: "absolute",
    left: 13,
    right: 6,
    bottom: 95,
    lineHeight: 15,
    fontWeight: "bold",
  },
  author: { position: "absolute", left: 13, right: 6, top: 43, fontSize: 10, lineHeight: 13 },
});
