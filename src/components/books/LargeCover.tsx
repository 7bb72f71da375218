// A book's cover without badges, at any size.

import { useTheme } from "expo-router/react-navigation";
import { StyleSheet, View } from "react-native";
import { Picture } from "@/device/pictures/picture";
import type { Book } from "@/kit/records/records";
import { replaceCover, useCover } from "@/stores/libraryFiles";
import { COVER_HEIGHT, COVER_WIDTH, EmptyCover } from "./EmptyCover";

/**
 * The size is the room to fill. An image gets exactly this size, while a generated cover keeps its
 * proportions within it.
 */
interface LargeCoverProps {
  book: Book;
  width: number;
  height: number;
  /** The URI of an image to show instead of the book's cover. */
  source?: string;
}

export function LargeCover({ book, width, height, source }: LargeCoverProps) {
  const { colors } = useTheme();
  const own = useCover(book.key);
  // An empty `source` counts as none. Only a failure of the book's own cover calls `replaceCover`,
  // because an image passed in says nothing about the stored one.
  const cover = source || own;
  if (cover)
    return (
      <Picture
        source={cover}
        width={width}
        height={height}
        radius={4}
        border={String(colors.border)}
        onError={source ? undefined : () => replaceCover(book.key)}
      />
    );
  // The smaller ratio keeps the whole drawing inside: in 180 × 200 the scale is min(2, 1.54), so
  // it appears about 138 × 200. Scaling does not change its layout size, so the box provides the
  // real size and centres it.
  return (
    <View style={[styles.box, { width, height }]}>
      <EmptyCover book={book} scale={Math.min(width / COVER_WIDTH, height / COVER_HEIGHT)} />
    </View>
  );
}

const styles = StyleSheet.create({ box: { alignItems: "center", justifyContent: "center" } });
