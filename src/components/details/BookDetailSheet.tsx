// The sheet with the details of a book or collection: cover, action buttons and metadata.

import { useTheme } from "expo-router/react-navigation";
import type { ReactNode } from "react";
import { ScrollView, StyleSheet, View } from "react-native";
import { withoutPassword } from "@/kit/library/bookKind";
import { collectionUtil } from "@/kit/library/collectionUtil";
import type { Book } from "@/kit/records/records";
import { htmlToPlainText } from "@/kit/text/textConversion";
import { useT } from "@/locales/i18n";
import { useManagerStore } from "@/stores/managerStore";
import { Text } from "../base/Text";
import { CollectionCover } from "../books/CollectionCover";
import { LargeCover } from "../books/LargeCover";
import { AppSheet } from "../sheets/AppSheet";
import { closeSheetNamed } from "../sheets/sheetRequests";
import { BookDecoration } from "./BookDecoration";
import { BookDetailActionButton } from "./BookDetailActionButton";
import { BookFacts, MetadataRows, metadataOf } from "./BookFacts";

/** Small enough to leave room for all action buttons. */
const coverSize = { width: 90, height: 135 };

/**
 * Mounts the details only while the store names this sheet, so closing it also drops the state
 * below it, such as a question that the action buttons have open. The key does the same when
 * another book becomes the current one: it gets a fresh mount and inherits nothing from the
 * previous book.
 */
export function BookDetailSheet() {
  const isShown = useManagerStore((state) => state.currentSheet === "bookDetailSheet");
  const book = useManagerStore((state) => state.currentBook);
  return isShown ? <DetailSheet key={book.key} book={book} /> : null;
}

/**
 * Whether getCollection finds a record decides between the two forms of the sheet. A collection
 * shows a cover made from its books and their number; a book shows its own cover, its facts and
 * its introduction. BookDetailActionButton decides by book.format instead, so the record and the
 * format have to agree.
 */
function DetailSheet({ book }: { book: Book }) {
  const t = useT();
  const { colors } = useTheme();
  const shelfList = useManagerStore((state) => state.shelfList);
  // Shelves list book keys, so each shelf is searched. With { Sea: ["1"], Old: ["2"] } the key "1"
  // gives ["Sea"]. A book on no shelf gives an empty list, and the section is left out.
  const shelves = Object.keys(shelfList).filter((name) => shelfList[name]?.includes(book.key));
  const collection = collectionUtil.getCollection(book.key);
  // One element used at two places; React makes a separate view for each.
  const divider = <View style={[styles.divider, { backgroundColor: colors.notification }]} />;
  return (
    <AppSheet
      title={book.name}
      isTitleHidden
      height={520}
      onDismiss={() => closeSheetNamed("bookDetailSheet")}
    >
      <ScrollView contentContainerStyle={styles.content}>
        <View style={styles.picture}>
          <BookDecoration backgroundColor={colors.text} opacity={0.12} width="100%" style={styles.wreath} />
          {collection ? (
            <CollectionCover
              bookKeys={collection.books}
              name={book.name}
              format={book.format}
              {...coverSize}
            />
          ) : (
            <LargeCover book={book} {...coverSize} />
          )}
        </View>
        <View style={styles.names}>
          <Text isBold role="heading" style={styles.name}>
            {book.name}
          </Text>
          {book.author ? <Text style={styles.quiet}>{book.author}</Text> : null}
        </View>
        <BookDetailActionButton book={book} />
        {divider}
        {collection ? (
          <Text style={styles.quiet}>{t("Total books", { count: collection.books.length })}</Text>
        ) : (
          <BookFacts book={book} />
        )}
        {metadataOf(book).length > 0 && (
          <Section title={t("Metadata")}>
            <MetadataRows book={book} />
          </Section>
        )}
        {divider}
        {shelves.length > 0 && (
          <Section title={t("Shelf location")}>
            <View style={styles.badges}>
              {shelves.map((name) => (
                <Text key={name} style={[styles.badge, { backgroundColor: colors.background }]}>
                  {name}
                </Text>
              ))}
            </View>
          </Section>
        )}
        {!collection && (
          <Section title={t("Introduction")}>
            <Text selectable>{htmlToPlainText(withoutPassword(book.description ?? "")) || t("Empty")}</Text>
          </Section>
        )}
      </ScrollView>
    </AppSheet>
  );
}

/**
 * Spaces its heading and content by 8, while the gap of 14 between sections comes from the scroll
 * view. A section that is left out renders nothing and so leaves no double gap.
 */
function Section({ title, children }: { title: string; children: ReactNode }) {
  return (
    <View style={styles.section}>
      <Text isBold role="heading" style={styles.heading}>
        {title}
      </Text>
      {children}
    </View>
  );
}

/**
 * The wreath is positioned absolutely and takes no space, so the cover alone sets the height of
 * the picture. It has to come before the cover in the markup, or it would be painted over it.
 */
const styles = StyleSheet.create({
  content: { gap: 14, paddingHorizontal: 20, paddingBottom: 100 },
  picture: { alignItems: "center" },
  wreath: { position: "absolute", bottom: 0 },
  names: { gap: 4 },
  name: { fontSize: 18, textAlign: "center" },
  quiet: { textAlign: "center", opacity: 0.6 },
  divider: { height: 1, opacity: 0.4 },
  section: { gap: 8 },
  heading: { fontSize: 16 },
  badges: { flexDirection: "row", flexWrap: "wrap", gap: 8 },
  badge: { maxWidth: "100%", paddingHorizontal: 12, paddingVertical: 6, borderRadius: 14 },
});
