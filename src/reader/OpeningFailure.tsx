// Shown instead of a book that cannot be opened: its title, the reason, and a button that leads back.

import Feather from "@expo/vector-icons/Feather";
import { useTheme } from "expo-router/react-navigation";
import { StyleSheet } from "react-native";
import { Button } from "@/components/base/Button";
import { Text } from "@/components/base/Text";
import { View as ThemedView } from "@/components/base/View";
import type { Book } from "@/kit/records/records";
import { useT } from "@/locales/i18n";
import type { TextKey } from "@/locales/textKey";
import { leaveReader } from "./session/leaveReader";

/**
 * Covers the reader with an alert that names the book and gives the reason for the failure. The
 * reason arrives as a text key and is translated here while rendering, so callers pass a key and
 * not a finished sentence. The button below is a component of its own, because the reader's
 * loading cover shows it too.
 */
export function OpeningFailure({ book, reason }: { book: Book; reason: TextKey }) {
  const t = useT();
  const { colors } = useTheme();
  return (
    <ThemedView role="alert" style={styles.cover}>
      <Feather name="alert-circle" size={40} color={colors.notification} />
      <Text isBold role="heading" numberOfLines={3} style={styles.title}>
        {book.name}
      </Text>
      <Text style={styles.reason}>{t(reason)}</Text>
      <LeaveReaderButton />
    </ThemedView>
  );
}

/**
 * Needs no props, since leaveReader is called without a book or session from here. On the loading
 * cover it lets the user go back before the page has appeared.
 */
export function LeaveReaderButton() {
  const t = useT();
  return <Button kind="primary" label={t("Back")} onPress={leaveReader} style={styles.button} />;
}

const styles = StyleSheet.create({
  cover: { ...StyleSheet.absoluteFill, alignItems: "center", justifyContent: "center", padding: 30, gap: 14 },
  title: { fontSize: 18, textAlign: "center" },
  reason: { fontSize: 16, textAlign: "center" },
  button: { marginTop: 20, minWidth: 120 },
});
