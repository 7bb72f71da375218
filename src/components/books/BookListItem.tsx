// A book as a compact row.

import Feather from "@expo/vector-icons/Feather";
import { useTheme } from "expo-router/react-navigation";
import { StyleSheet, View } from "react-native";
import type { Book } from "@/kit/records/records";
import { useT } from "@/locales/i18n";
import { useIsLocal } from "@/stores/libraryFiles";
import { Text } from "../base/Text";
import { BookButton } from "./BookButton";
import { SmallBookCover } from "./BookCover";
import { useIsPinned } from "./useIsPinned";

/**
 * Makes the compact row pressable. The content is a separate component, so it can also be placed
 * in a row that reacts to presses differently.
 */
export function BookListItem({ book }: { book: Book }) {
  return (
    <BookButton book={book} style={styles.row}>
      <BookLine book={book} />
    </BookButton>
  );
}

/** The row's content. */
export function BookLine({ book }: { book: Book }) {
  const t = useT();
  const { colors } = useTheme();
  // The cloud and pin states appear as icons before the name, because the small cover has no
  // badges.
  const isLocal = useIsLocal(book);
  const isPinned = useIsPinned(book.key);
  // A fragment has no layout of its own: the parent has to place the cover and the texts side by
  // side, as `styles.row` does.
  return (
    <>
      <SmallBookCover book={book} />
      <View style={styles.texts}>
        <View style={styles.title}>
          {!isLocal && <Feather name="download-cloud" size={17} color={colors.text} />}
          {isPinned && <Feather name="arrow-up" size={18} color={colors.text} />}
          <Text isBold numberOfLines={1} style={styles.name}>
            {book.name}
          </Text>
        </View>
        <Text numberOfLines={1} style={styles.author}>
          {book.author || t("Unknown author")}
        </Text>
      </View>
    </>
  );
}

/**
 * `texts` takes the width left by the cover, and `name` may shrink, so a long name is cut off
 * instead of pushing out of the row.
 */
const styles = StyleSheet.create({
  row: { flexDirection: "row", alignItems: "center", gap: 15, paddingVertical: 10, paddingHorizontal: 15 },
  texts: { flex: 1, gap: 6 },
  title: { flexDirection: "row", alignItems: "center", gap: 5 },
  name: { flexShrink: 1, fontSize: 16 },
  author: { opacity: 0.5 },
});
