// A collection's cover: a grid with the covers of the four books added last.

import { useTheme } from "expo-router/react-navigation";
import { StyleSheet, View } from "react-native";
import { Picture } from "@/device/pictures/picture";
import { BookUtil } from "@/services/library/bookUtil";
import { replaceCover, useCover } from "@/stores/libraryFiles";
import { useManagerStore } from "@/stores/managerStore";
import { useAsyncValue } from "../base/useAsyncValue";
import { COVER_HEIGHT, COVER_WIDTH, EmptyCover } from "./EmptyCover";

/**
 * Shows up to four member covers in a grid, or one generated cover with the collection's own name
 * if it has no books. The last keys are picked first, then the books' names and authors are loaded
 * for them. Each member shows its stored image, or a generated cover made from the loaded details.
 * Until these arrive, blank details are used.
 */
interface CollectionCoverProps {
  /** In the order in which they were added. */
  bookKeys: readonly string[];
  name: string;
  format: string;
  width: number;
  height: number;
}

/**
 * Taken from the service's return type, so that it follows changes there.
 */
type BookInfos = Awaited<ReturnType<typeof BookUtil.getBookInfosMapByKeys>>;
const unknownBook = { name: "", author: "", format: "" };

export function CollectionCover({ bookKeys, name, format, width, height }: CollectionCoverProps) {
  const { colors } = useTheme();
  // The newest book comes first: keys a, b, c, d, e give e, d, c, b. `slice` makes a copy, so
  // `reverse` leaves the caller's array as it is.
  const shown = bookKeys.slice(-4).reverse();
  const infos = useBookInfos(shown);
  if (shown.length === 0) {
    // The smaller of the two ratios, so that the whole cover fits into the box.
    const scale = Math.min(width / COVER_WIDTH, height / COVER_HEIGHT);
    return (
      <View style={[styles.cell, { width, height }]}>
        <EmptyCover book={{ name, author: "", format }} scale={scale} />
      </View>
    );
  }
  // The 2 is for the border of 1 on both sides. Two cells of 49% and the gap of 2% fill the rest
  // exactly: at a width of 102, that is 49 + 2 + 49 = 100. Larger cells would wrap into a single
  // column.
  const cell = { width: (width - 2) * 0.49, height: (height - 2) * 0.49 };
  return (
    <View style={[styles.box, { width, height, backgroundColor: colors.card, borderColor: colors.border }]}>
      {shown.map((key) => (
        <View key={key} style={[styles.cell, cell]}>
          <MemberCover bookKey={key} book={infos[key] ?? unknownBook} {...cell} />
        </View>
      ))}
    </View>
  );
}

interface MemberCoverProps {
  bookKey: string;
  book: typeof unknownBook;
  width: number;
  height: number;
}

function MemberCover({ bookKey, book, width, height }: MemberCoverProps) {
  const cover = useCover(bookKey);
  if (cover)
    return <Picture source={cover} width={width} height={height} onError={() => replaceCover(bookKey)} />;
  return <EmptyCover book={book} scale={Math.min(width / COVER_WIDTH, height / COVER_HEIGHT)} />;
}

function useBookInfos(keys: readonly string[]): BookInfos {
  const renderFlag = useManagerStore((state) => state.renderFlag);
  // Re-renders after a sync, which only changes this counter.
  const renderBookKey = useManagerStore((state) => state.renderBookKey);
  // `keys` is a new array on every render and would start a new load each time, so its joined text
  // is compared instead.
  const reasons = [keys.join(), renderFlag, renderBookKey];
  return useAsyncValue(() => BookUtil.getBookInfosMapByKeys(keys), reasons) ?? {};
}

const styles = StyleSheet.create({
  box: {
    flexDirection: "row",
    flexWrap: "wrap",
    alignContent: "flex-start",
    gap: "2%",
    borderWidth: 1,
    borderRadius: 4,
    overflow: "hidden",
  },
  cell: { alignItems: "center", justifyContent: "center", overflow: "hidden" },
});
