// Shown for an address that no route matches; it leads home.

import { useRouter } from "expo-router";
import { useEffect } from "react";
import { StyleSheet } from "react-native";
import { Text } from "@/components/Text";
import { View } from "@/components/View";
import { useT } from "@/locales/i18n";

export function NotFoundScreen() {
  const t = useT();
  const router = useRouter();
  useEffect(() => {
    const timer = setTimeout(() => router.dismissTo("/"), 200);
    return () => clearTimeout(timer);
  }, [router]);

  return (
    <View style={styles.screen}>
      <Text isBold>{t("Redirecting...")}</Text>
    </View>
  );
}

const styles = StyleSheet.create({ screen: { flex: 1, alignItems: "center", justifyContent: "center" } });
