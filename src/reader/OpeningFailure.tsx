// Stands in place of a book that cannot be opened: which one, why, and the way back.

import Feather from "@expo/vector-icons/Feather";
import { useTheme } from "expo-router/react-navigation";
import { Pressable, StyleSheet } from "react-native";
import { Text } from "@/components/base/Text";
import { View as ThemedView } from "@/components/base/View";
import type { Book } from "@/kit/records/records";
import { useT } from "@/locales/i18n";
import { leaveReader } from "./session/leaveReader";

export function OpeningFailure({ book, reason }: { book: Book; reason: string }) {
  const t = useT();
  const { colors } = useTheme();
  return (
    <ThemedView role="alert" style={styles.cover}>
      <Feather name="alert-circle" size={40} color={colors.notification} />
      <Text isBold role="heading" numberOfLines={3} style={styles.title}>
        {book.name}
      </Text>
      <Text style={styles.reason}>{t(reason)}</Text>
      <WayBack />
    </ThemedView>
  );
}

export function WayBack() {
  const t = useT();
  const { colors } = useTheme();
  return (
    <Pressable
      role="button"
      onPress={leaveReader}
      style={[styles.button, { borderColor: colors.notification }]}
    >
      <Text>{t("Back")}</Text>
    </Pressable>
  );
}

const styles = StyleSheet.create({
  cover: { ...StyleSheet.absoluteFill, alignItems: "center", justifyContent: "center", padding: 30, gap: 14 },
  title: { fontSize: 18, textAlign: "center" },
  reason: { fontSize: 16, textAlign: "center" },
  button: {
    marginTop: 20,
    minHeight: 44,
    minWidth: 120,
    paddingHorizontal: 24,
    borderWidth: 1,
    borderRadius: 22,
    alignItems: "center",
    justifyContent: "center",
  },
});
