// Shown for an address without a route, such as that of a file that was opened with the app. It leads to the start
// page.

import { useRouter } from "expo-router";
import { useEffect } from "react";
import { Linking, StyleSheet } from "react-native";
import { Text } from "@/components/base/Text";
import { View } from "@/components/base/View";
import { useT } from "@/locales/i18n";
import { isFileAddress } from "./importFiles";
import { importOnce } from "./incomingLinks";

/** `getInitialURL` returns the same address as long as the app runs. */
let hasSeenLaunch = false;

export function NotFoundScreen() {
  const t = useT();
  const router = useRouter();
  useEffect(() => {
    let isHere = true;
    const leave = async () => {
      const launchAddress = await Linking.getInitialURL();
      if (!isHere) return;
      router.dismissTo("/");
      if (launchAddress && isFileAddress(launchAddress) && !hasSeenLaunch) importOnce(launchAddress);
      hasSeenLaunch = true;
    };
    const timer = setTimeout(leave, 200);
    return () => {
      isHere = false;
      clearTimeout(timer);
    };
  }, [router]);

  return (
    <View style={styles.screen}>
      <Text isBold>{t("Redirecting...")}</Text>
    </View>
  );
}

const styles = StyleSheet.create({ screen: { flex: 1, alignItems: "center", justifyContent: "center" } });
