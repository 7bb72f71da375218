// The base of all settings pages: a header with a back button, and a scrollable column of rows.

import { Children } from "react";
import { ScrollView, StyleSheet } from "react-native";
import { Boundary } from "../base/Boundary";
import { PageFrame, type PageFrameProps, pageColumn } from "./PageFrame";

export function SettingsPage({ children, ...frame }: PageFrameProps) {
  return (
    <PageFrame {...frame}>
      <ScrollView contentContainerStyle={styles.column}>
        {Children.map(children, (row) => (
          <Boundary>{row}</Boundary>
        ))}
      </ScrollView>
    </PageFrame>
  );
}

const styles = StyleSheet.create({ column: { ...pageColumn, paddingHorizontal: 20, paddingBottom: 40 } });
