// A collection in a list of books, as a card, a row or a cover.

import Feather from "@expo/vector-icons/Feather";
import { useTheme } from "expo-router/react-navigation";
import { StyleSheet, View } from "react-native";
import { secondaryPress } from "@/device/screen/secondaryPress";
import { type BookCollection, collectionUtil } from "@/kit/library/collectionUtil";
import type { Book } from "@/kit/records/records";
import { useT } from "@/locales/i18n";
import { useManagerStore } from "@/stores/managerStore";
import type { SheetName } from "@/stores/sheetName";
import { Text } from "../base/Text";
import { Touchable } from "../base/Touchable";
import { CARD_WIDTH } from "../library/listLayout";
import { PinBadge } from "./BookCover";
import { CardName } from "./CardName";
import { CollectionCover } from "./CollectionCover";
import { COVER_HEIGHT, COVER_WIDTH } from "./EmptyCover";
import { ProgressLine } from "./ProgressLine";
import { useIsPinned } from "./useIsPinned";

/**
 * `book` stands in for the collection: its key is the collection's key, and the sheets receive it
 * as the store's `currentBook`.
 */
interface CollectionItemProps {
  /** The collection, converted by `getCollectionAsBook`. */
  book: Book;
  /**
   * "list" gives the small row and "card" the upright card. Any other value gives the row with a
   * large cover and the progress.
   */
  viewMode: string;
}

export function CollectionItem({ book, viewMode }: CollectionItemProps) {
  const t = useT();
  // Name, count and covers are taken from the collection as it is now, not from `book`. When no
  // collection has this key any more, the item renders nothing. `useT` stays above that return,
  // because React needs the same hooks in each render.
  const collection = collectionUtil.getCollection(book.key);
  if (!collection) return null;
  // Returns a handler rather than opening at once, so `open("bookDetailSheet")` can be passed
  // directly as a prop. Book and sheet are set in one update, since a sheet such as
  // `CollectionDetailSheet` reads both and would otherwise appear for the previous book.
  const open = (sheet: SheetName) => () =>
    useManagerStore.setState({ currentBook: book, currentSheet: sheet });
  // Both forms other than the card put their texts beside the cover, so they share the row style.
  const isRow = viewMode !== "card";
  return (
    <Touchable
      {...secondaryPress(open("bookDetailSheet"))}
      aria-label={`${collection.name}, ${t("Total books", { count: collection.books.length })}`}
      onPress={open("collectionDetailSheet")}
      onLongPress={open("bookDetailSheet")}
      style={isRow ? styles.row : styles.card}
    >
      {viewMode === "list" ? (
        <ListForm collection={collection} />
      ) : viewMode === "card" ? (
        <>
          <Mosaic collection={collection} />
          <CardName name={collection.name} />
        </>
      ) : (
        <CoverForm collection={collection} />
      )}
    </Touchable>
  );
}

/**
 * The cover is too small here for the badges of `Mosaic`, so the pin is an arrow before the name
 * and the count is a line of text.
 */
function ListForm({ collection }: { collection: BookCollection }) {
  const t = useT();
  const { colors } = useTheme();
  const isPinned = useIsPinned(collection.key);
  return (
    <>
      <CollectionCover {...pictureOf(collection)} width={55} height={75} />
      <View style={styles.texts}>
        <View style={styles.title}>
          {isPinned && <Feather name="arrow-up" size={18} color={colors.text} />}
          <Text isBold numberOfLines={1} style={styles.name}>
            {collection.name}
          </Text>
        </View>
        <Text style={styles.count}>{t("Total books", { count: collection.books.length })}</Text>
      </View>
    </>
  );
}

/**
 * The progress is computed during rendering, so it is only as recent as the last render.
 * `ProgressLine` expects a fraction: 0.25 is shown as "25.00%".
 */
function CoverForm({ collection }: { collection: BookCollection }) {
  const t = useT();
  const { colors } = useTheme();
  // Re-renders when the progress of the collection's books may have changed.
  useManagerStore((state) => state.renderBookKey);
  return (
    <>
      <Mosaic collection={collection} />
      <View style={styles.texts}>
        <Text isBold numberOfLines={2} style={styles.name}>
          {collection.name}
        </Text>
        <Text style={styles.count}>{t("Total books", { count: collection.books.length })}</Text>
        <ProgressLine
          progress={collectionUtil.getCollectionPercentageNumber(collection)}
          color={colors.text}
        />
      </View>
    </>
  );
}

/**
 * Shared by the card and the cover form. The outer view wraps just the cover, so that the
 * absolutely placed count stays in the cover's corner and not in that of the whole item. An empty
 * collection shows 0.
 */
function Mosaic({ collection }: { collection: BookCollection }) {
  const isPinned = useIsPinned(collection.key);
  return (
    <View>
      <CollectionCover {...pictureOf(collection)} width={COVER_WIDTH} height={COVER_HEIGHT} />
      {isPinned && <PinBadge />}
      <View style={styles.badge}>
        <Text style={styles.badgeText}>{collection.books.length}</Text>
      </View>
    </View>
  );
}

/**
 * Renames the collection's fields to the props that `CollectionCover` takes, so that the small and
 * the large cover are described in the same way. The size is left to the caller.
 */
const pictureOf = ({ books, name }: BookCollection) => ({ bookKeys: books, name, format: "COLLECTION" });

/**
 * `flexShrink` lets a long name be cut while the pin before it keeps its size. The count badge is
 * a circle for one digit, as its minimum width and height are both twice its radius, and grows
 * sideways for longer numbers.
 */
const styles = StyleSheet.create({
  card: { alignSelf: "center", width: CARD_WIDTH, alignItems: "center", gap: 6, paddingVertical: 10 },
  row: { flexDirection: "row", alignItems: "center", gap: 15, paddingVertical: 10, paddingHorizontal: 15 },
  texts: { flex: 1, gap: 8 },
  title: { flexDirection: "row", alignItems: "center", gap: 5 },
  name: { flexShrink: 1, fontSize: 16 },
  count: { opacity: 0.5 },
  badge: {
    position: "absolute",
    end: 4,
    bottom: 4,
    minWidth: 18,
    height: 18,
    paddingHorizontal: 5,
    borderRadius: 9,
    alignItems: "center",
    justifyContent: "center",
    backgroundColor: "rgba(0,0,0,0.55)",
  },
  badgeText: { color: "white", fontSize: 11 },
});
