// The title below a card. With a large font size it may take two lines.

import { StyleSheet } from "react-native";
import { useManagerStore } from "@/stores/managerStore";
import { Text } from "../base/Text";
import { COVER_WIDTH } from "./EmptyCover";

export function CardName({ name }: { name: string }) {
  const isLarge = useManagerStore((state) => state.systemFontSize > 1);
  return (
    <Text numberOfLines={isLarge ? 2 : 1} style={styles.name}>
      {name}
    </Text>
  );
}

const styles = StyleSheet.create({ name: { width: COVER_WIDTH, fontSize: 12, textAlign: "center" } });
