// A result of the metadata search. Expanded, it shows all fields that can be copied to the form.

import { useTheme } from "expo-router/react-navigation";
import { StyleSheet, View } from "react-native";
import { Picture } from "@/device/pictures/picture";
import type { BookMetadataItem } from "@/kit/account/readerReplies";
import { formatDateToDay } from "@/kit/util/formatting";
import { useT } from "@/locales/i18n";
import { Button } from "../base/Button";
import { Text } from "../base/Text";
import { Touchable } from "../base/Touchable";
import { type Fact, FactRow } from "./BookFacts";
import { ratingLine, webPicture } from "./metadataItem";

interface MetadataResultProps {
  item: BookMetadataItem;
  isOpen: boolean;
  onToggle: () => void;
  onUse: () => void;
}

/**
 * Serves both as the props of the picture and as the style of its placeholder, so the texts beside
 * it start at the same place with and without a cover.
 */
const coverSize = { width: 56, height: 80 };

/**
 * Keeps no state: the parent says through `isOpen` whether the card is expanded, and changes that
 * in `onToggle`. That is how opening one result can close another.
 */
export function MetadataResult({ item, isOpen, onToggle, onUse }: MetadataResultProps) {
  const t = useT();
  const { colors } = useTheme();
  const cover = webPicture(item.cover);
  // The order of the keys is the order on the card. A line without text is skipped, so no gap is
  // left for a missing publisher or rating.
  const lines = { author: item.author, publisher: item.publisher, rating: ratingLine(item) };
  // A fact with an empty value gets no row. That is why a page count of 0 is turned into "" and
  // not "0", while 320 becomes "320". Tags are cut out of the description because they would be
  // shown as plain text: "<p>Sea</p>" becomes "Sea".
  const facts: readonly Fact[] = [
    { title: "ISBN", value: item.isbn, canCopy: true },
    { title: "Publish date", value: formatDateToDay(item.pub_date) },
    { title: "Categories", value: item.categories },
    { title: "Language", value: item.language },
    { title: "Pages", value: String(item.pages || "") },
    { title: "Description", value: item.description.replace(/<[^>]*>/g, "") },
  ];
  // Only the head reacts to a press on the card. The facts and the "Use" button lie outside it, so
  // using them does not collapse the result.
  return (
    <View style={[styles.card, { backgroundColor: colors.background }]}>
      <Touchable aria-expanded={isOpen} onPress={onToggle} style={styles.head}>
        {cover ? (
          <Picture source={cover} {...coverSize} radius={4} />
        ) : (
          <View aria-hidden style={[coverSize, styles.noCover, { backgroundColor: colors.card }]}>
            <Text style={styles.line}>N/A</Text>
          </View>
        )}
        <View style={styles.texts}>
          <Text isBold numberOfLines={2} style={styles.name}>
            {item.name}
          </Text>
          {Object.entries(lines).map(([kind, line]) =>
            line ? (
              <Text key={kind} numberOfLines={1} style={styles.line}>
                {line}
              </Text>
            ) : null,
          )}
        </View>
      </Touchable>
      {isOpen && (
        <View style={styles.facts}>
          {facts.map((fact) => fact.value && <FactRow key={fact.title} {...fact} />)}
          <Button kind="primary" label={t("Use")} onPress={onUse} />
        </View>
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  card: { borderRadius: 12 },
  head: { flexDirection: "row", gap: 12, padding: 12 },
  noCover: { alignItems: "center", justifyContent: "center", borderRadius: 4 },
  texts: { flex: 1, gap: 3 },
  name: { fontSize: 16 },
  line: { fontSize: 13, opacity: 0.7 },
  facts: { gap: 10, padding: 12, paddingTop: 0 },
});
