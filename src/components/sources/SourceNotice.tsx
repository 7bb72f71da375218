import type { ReactNode } from "react";
import { ActivityIndicator, StyleSheet, View } from "react-native";
import { Text } from "@/components/base/Text";
import { useAccent } from "@/components/base/themes";

interface SourceNoticeProps {
  /** As it is shown. */
  text: string;
  isWaiting?: boolean;
  children?: ReactNode;
}

export function SourceNotice({ text, isWaiting, children }: SourceNoticeProps) {
  const accent = useAccent();
  return (
    <View role="status" style={styles.notice}>
      {isWaiting && <ActivityIndicator aria-hidden size="large" color={accent.text} />}
      <Text style={styles.text}>{text}</Text>
      {children}
    </View>
  );
}

const styles = StyleSheet.create({
  notice: { flex: 1, alignItems: "center", justifyContent: "center", gap: 16, padding: 30 },
  text: { fontSize: 16, textAlign: "center" },
});
