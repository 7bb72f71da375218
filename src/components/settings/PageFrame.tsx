// A whole screen with a title, a way back and perhaps one action. What is in it scrolls by itself.

import type { ReactNode } from "react";
import { StyleSheet } from "react-native";
import { useT } from "@/locales/i18n";
import { ScreenHeader } from "../base/ScreenHeader";
import { View } from "../base/View";

export interface PageFrameProps {
  /** A text key. */
  title: string;
  /** At the header's end. */
  action?: ReactNode;
  children: ReactNode;
}

export function PageFrame({ title, action, children }: PageFrameProps) {
  const t = useT();
  return (
    <View style={styles.screen}>
      <ScreenHeader title={t(title)}>{action}</ScreenHeader>
      {children}
    </View>
  );
}

/** On a wide screen a row's control stays within sight of its title. */
export const pageColumn = { width: "100%", maxWidth: 720, alignSelf: "center" } as const;

const styles = StyleSheet.create({ screen: { flex: 1 } });
