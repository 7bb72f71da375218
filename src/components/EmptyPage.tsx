// Says in the middle of a page that there is nothing in it yet.

import { useTheme } from "expo-router/react-navigation";
import { StyleSheet } from "react-native";
import { Text } from "./Text";
import { View } from "./View";

/** `title` as it is shown, in the user's language. */
export function EmptyPage({ title }: { title: string }) {
  const { colors } = useTheme();
  return (
    <View style={styles.page}>
      <Text style={[styles.title, { color: colors.notification }]}>{title}</Text>
    </View>
  );
}

const styles = StyleSheet.create({
  page: { flex: 1, alignItems: "center", justifyContent: "center", padding: 20 },
  title: { fontSize: 16, textAlign: "center" },
});
