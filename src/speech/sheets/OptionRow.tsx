// A line of the speech options: its title, and its value or control at the end.

import type { ReactNode } from "react";
import { StyleSheet, View } from "react-native";
import { Text } from "@/components/base/Text";
import { useT } from "@/locales/i18n";

/** `title` is a text key. */
export function OptionRow({ title, children }: { title: string; children: ReactNode }) {
  const t = useT();
  return (
    <View style={styles.row}>
      <Text style={styles.title}>{t(title)}</Text>
      {children}
    </View>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: "row", alignItems: "center", gap: 12, minHeight: 46 },
  title: { flexGrow: 1, fontSize: 16 },
});
