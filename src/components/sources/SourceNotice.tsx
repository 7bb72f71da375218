/*
 * Fills the free space of a source screen with a centred picture, a text and whatever the caller
 * puts below them. The picture is a spinner while waiting, or else the empty picture if asked for;
 * with neither, the text stands alone, as it does for a failure.
 */
import { useTheme } from "expo-router/react-navigation";
import type { ReactNode } from "react";
import { ActivityIndicator, StyleSheet, View } from "react-native";
import { EmptyPicture } from "@/components/base/EmptyPicture";
import { Text } from "@/components/base/Text";
import { useAccent } from "@/components/base/themes";

interface SourceNoticeProps {
  /** As it is shown. */
  text: string;
  /**
   * Wins over isEmpty, so a caller can leave that one set and switch only this.
   */
  isWaiting?: boolean;
  /** There is nothing to show, and nothing went wrong. */
  isEmpty?: boolean;
  children?: ReactNode;
}

export function SourceNotice({ text, isWaiting, isEmpty, children }: SourceNoticeProps) {
  const accent = useAccent();
  const { colors } = useTheme();
  return (
    <View role="status" style={styles.notice}>
      {isWaiting && <ActivityIndicator aria-hidden size="large" color={accent.text} />}
      {isEmpty && !isWaiting && <EmptyPicture color={colors.text} />}
      <Text style={styles.text}>{text}</Text>
      {children}
    </View>
  );
}

const styles = StyleSheet.create({
  notice: { flex: 1, alignItems: "center", justifyContent: "center", gap: 16, padding: 30 },
  text: { fontSize: 16, textAlign: "center" },
});
