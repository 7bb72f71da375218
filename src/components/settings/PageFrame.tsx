// The frame of a full screen: header with title, back button and optional action. Its content has to scroll by itself.

import type { ReactNode } from "react";
import { StyleSheet } from "react-native";
import { useT } from "@/locales/i18n";
import type { TextKey } from "@/locales/textKey";
import { ScreenHeader } from "../base/ScreenHeader";
import { View } from "../base/View";

export interface PageFrameProps {
  title: TextKey;
  /** A control at the end of the header. */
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

/** Limits the width, so that on wide screens a row's control stays close to its title. */
export const pageColumn = { width: "100%", maxWidth: 720, alignSelf: "center" } as const;

const styles = StyleSheet.create({ screen: { flex: 1 } });
