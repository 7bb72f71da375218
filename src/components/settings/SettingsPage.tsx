// The base of all settings pages: a header with a back button, and a scrollable column of rows.

import { ScrollView, StyleSheet } from "react-native";
import { PageFrame, type PageFrameProps, pageColumn } from "./PageFrame";

export function SettingsPage({ children, ...frame }: PageFrameProps) {
  return (
    <PageFrame {...frame}>
      <ScrollView contentContainerStyle={styles.column}>{children}</ScrollView>
    </PageFrame>
  );
}

const styles = StyleSheet.create({ column: { ...pageColumn, paddingHorizontal: 20, paddingBottom: 40 } });
