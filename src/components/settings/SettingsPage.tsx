// The frame of every settings page: a title with a way back, and a column of rows that scrolls.

import type { ReactNode } from "react";
import { ScrollView, StyleSheet } from "react-native";
import { useT } from "@/locales/i18n";
import { ScreenHeader } from "../base/ScreenHeader";
import { View } from "../base/View";

export function SettingsPage({ title, children }: { title: string; children: ReactNode }) {
  const t = useT();
  return (
    <View style={styles.screen}>
      <ScreenHeader title={t(title)} />
      <ScrollView contentContainerStyle={styles.column}>{children}</ScrollView>
    </View>
  );
}

const styles = StyleSheet.create({
  screen: { flex: 1 },
  // On a wide screen a row's control stays within sight of its title.
  column: { width: "100%", maxWidth: 720, alignSelf: "center", paddingHorizontal: 20, paddingBottom: 40 },
});
