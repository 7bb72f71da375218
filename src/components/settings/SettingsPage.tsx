// The frame of every settings page: a title with a way back, and a column of rows that scrolls.

import { StatusBar } from "expo-status-bar";
import type { ReactNode } from "react";
import { ScrollView, StyleSheet } from "react-native";
import { useT } from "@/locales/i18n";
import { useManagerStore } from "@/stores/managerStore";
import { ScreenHeader } from "../base/ScreenHeader";
import { View } from "../base/View";

export function SettingsPage({ title, children }: { title: string; children: ReactNode }) {
  const t = useT();
  const isDark = useManagerStore((state) => state.isDarkMode);
  return (
    <View style={styles.screen}>
      {/* The page may lie over a reader, which hides it. */}
      <StatusBar hidden={false} style={isDark ? "light" : "dark"} />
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
