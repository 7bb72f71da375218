// The metadata from a book's record.

import { setStringAsync } from "expo-clipboard";
import { StyleSheet, View } from "react-native";
import { timeOfKey } from "@/kit/records/recordKey";
import type { Book } from "@/kit/records/records";
import { formatBookSize, formatDateToDay, formatTimestamp } from "@/kit/util/formatting";
import { useT } from "@/locales/i18n";
import type { TextKey } from "@/locales/textKey";
import { toast } from "@/services/toast";
import { Button } from "../base/Button";
import { Text } from "../base/Text";

/**
 * The title is a translation key and also serves as the React key, so titles within one list must
 * differ. Only FactRow heeds canCopy; the grid of BookFacts ignores it.
 */
export interface Fact {
  title: TextKey;
  value: string;
  canCopy?: boolean;
}

/**
 * An empty value appears as a dash instead of being left out, so the eight cells keep their places
 * in two rows of four. The add date has no field of its own: it is read from the record's key.
 */
export function BookFacts({ book }: { book: Book }) {
  const t = useT();
  const facts: readonly Fact[] = [
    { title: "Publisher", value: book.publisher },
    { title: "Published date", value: formatDateToDay(book.published) },
    { title: "Modified date", value: formatDateToDay(book.modified) },
    { title: "Language", value: book.language },
    { title: "Rights", value: book.rights },
    { title: "File size", value: formatBookSize(book.size) },
    { title: "Add date", value: formatTimestamp(timeOfKey(book.key)) },
    { title: "Format", value: book.format },
  ];
  return (
    <View style={styles.grid}>
      {facts.map(({ title, value }) => (
        <View key={title} style={styles.cell}>
          <Text style={[styles.title, styles.centred]}>{t(title)}</Text>
          <Text numberOfLines={3} style={styles.centred}>
            {value || "-"}
          </Text>
        </View>
      ))}
    </View>
  );
}

/** Only fields that are not empty. */
export function metadataOf(book: Book): Fact[] {
  const facts: Fact[] = [
    { title: "Identifier", value: book.identifier, canCopy: true },
    { title: "Subject", value: book.subject },
    { title: "ISBN", value: book.isbn, canCopy: true },
    { title: "Layout", value: book.layout },
  ];
  // Empty strings are falsy and drop out. A book with only an ISBN gives one fact; a book with
  // none of the four gives an empty list, for which BookDetailSheet omits the heading too.
  return facts.filter(({ value }) => value);
}

export function MetadataRows({ book }: { book: Book }) {
  return metadataOf(book).map((fact) => <FactRow key={fact.title} {...fact} />);
}

export function FactRow({ title, value, canCopy }: Fact) {
  const t = useT();
  // The message depends on the result of setStringAsync, so success is reported only once the
  // clipboard has taken the text.
  const copy = async (value: string) => {
    if (await setStringAsync(value)) toast.success(t("Copying successful"));
    else toast.error(t("Operation failed"));
  };
  return (
    <View style={styles.row}>
      <View style={styles.texts}>
        <Text style={styles.title}>{t(title)}</Text>
        <Text selectable>{value}</Text>
      </View>
      {canCopy && (
        <Button kind="icon" icon="copy" label={`${t("Copy")}: ${t(title)}`} onPress={() => copy(value)} />
      )}
    </View>
  );
}

/**
 * flex: 1 on the texts makes a long identifier wrap and keeps the copy button at the end of the
 * row.
 */
const styles = StyleSheet.create({
  grid: { flexDirection: "row", flexWrap: "wrap", rowGap: 14, marginHorizontal: -10 },
  cell: { width: "25%", gap: 4, paddingHorizontal: 2 },
  title: { fontSize: 12, opacity: 0.6 },
  centred: { textAlign: "center" },
  row: { flexDirection: "row", alignItems: "center" },
  texts: { flex: 1, gap: 4 },
});
