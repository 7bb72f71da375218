// The illustration at the top of a screen or sheet: a large icon on a tinted background.

import Feather from "@expo/vector-icons/Feather";
import { StyleSheet, View } from "react-native";
import type { IconName } from "./Button";
import { useAccent } from "./themes";

export function Illustration({ icon, size = 112 }: { icon: IconName; size?: number }) {
  const accent = useAccent();
  const round = { width: size, height: size, borderRadius: size / 2, backgroundColor: accent.background };
  return (
    <View style={[styles.disc, round]}>
      <Feather name={icon} size={size * 0.45} color={accent.text} />
    </View>
  );
}

const styles = StyleSheet.create({
  disc: { alignSelf: "center", alignItems: "center", justifyContent: "center" },
});
