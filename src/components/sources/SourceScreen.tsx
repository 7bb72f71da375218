// The frame of the screens that bring books: a header, a line that says what it is for, a list, and buttons below.

import type { ReactNode } from "react";
import { StyleSheet, View } from "react-native";
import { Text } from "@/components/base/Text";
import { useT } from "@/locales/i18n";
import type { TextKey } from "@/locales/textKey";
import { ScreenHeader } from "../base/ScreenHeader";
import { View as ThemedView } from "../base/View";

interface SourceScreenProps {
  /** As it is shown. */
  title: string;
  subtitle: TextKey;
  /** At the header's end. */
  action?: ReactNode;
  footer?: ReactNode;
  onBack?: () => void;
  children: ReactNode;
}

export function SourceScreen({ title, subtitle, action, footer, onBack, children }: SourceScreenProps) {
  const t = useT();
  return (
    <ThemedView style={styles.fill}>
      <ScreenHeader title={title} onBack={onBack}>
        {action}
      </ScreenHeader>
      <View style={[styles.fill, styles.column]}>
        <Text style={styles.subtitle}>{t(subtitle)}</Text>
        <View style={styles.fill}>{children}</View>
        {footer ? <View style={styles.footer}>{footer}</View> : null}
      </View>
    </ThemedView>
  );
}

const styles = StyleSheet.create({
  fill: { flex: 1, minHeight: 0 },
  column: { width: "100%", maxWidth: 720, alignSelf: "center" },
  subtitle: { textAlign: "center", opacity: 0.7, paddingHorizontal: 20, paddingBottom: 12 },
  footer: { gap: 8, paddingHorizontal: 20, paddingVertical: 12 },
});
