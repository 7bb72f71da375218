// The names of the shelves in a row, and a list of them for those who have many.

import { useTheme } from "expo-router/react-navigation";
import { useEffect, useRef } from "react";
import { ScrollView, StyleSheet, View } from "react-native";
import { ConfigService } from "@/kit/settings/configService";
import { useT } from "@/locales/i18n";
import { useManagerStore } from "@/stores/managerStore";
import { Button } from "../base/Button";
import { Text } from "../base/Text";
import { Touchable } from "../base/Touchable";
import { useAccent } from "../base/themes";
import { openListSheet } from "../sheets/sheetRequests";

export function ShelfChips({ shelves, current }: { shelves: readonly string[]; current: string }) {
  const t = useT();
  const { colors } = useTheme();
  const accent = useAccent();
  const isEinkMode = useManagerStore((state) => state.isEinkMode);
  const { setCurrentShelfName } = useManagerStore.getState();
  const row = useRef<ScrollView>(null);
  const content = useRef<View>(null);
  const chosen = useRef<View>(null);

  // biome-ignore lint/correctness/useExhaustiveDependencies: another chip is the chosen one then
  useEffect(() => {
    const bringIntoSight = (x: number) => row.current?.scrollTo({ x: x - 50, animated: !isEinkMode });
    const timer = setTimeout(
      () => content.current && chosen.current?.measureLayout(content.current, bringIntoSight),
      100,
    );
    return () => clearTimeout(timer);
  }, [current, shelves, isEinkMode]);

  const chooseFromList = async () => {
    const list = shelves.map((name) => ({ label: name, value: name, isOwnName: true }));
    const answer = await openListSheet({
      title: t("Select shelf"),
      list,
      target: "selectShelf",
      height: 480,
    });
    if (answer) setCurrentShelfName(answer.value);
  };

  return (
    <View style={styles.bar}>
      <ScrollView ref={row} horizontal showsHorizontalScrollIndicator={false}>
        <View ref={content} style={styles.chips}>
          {shelves.map((name, index) => (
            <Touchable
              key={name}
              ref={name === current ? chosen : undefined}
              aria-current={name === current}
              onPress={() => {
                setCurrentShelfName(name);
                ConfigService.setReaderConfig("currentShelfIndex", String(index));
              }}
              style={[styles.chip, { backgroundColor: colors.card }]}
            >
              <Text
                isBold={name === current}
                numberOfLines={1}
                style={name === current ? { color: accent.text } : styles.idle}
              >
                {name}
              </Text>
            </Touchable>
          ))}
        </View>
      </ScrollView>
      <Button
        kind="icon"
        icon="menu"
        label={t("Select shelf")}
        onPress={chooseFromList}
        style={[styles.menu, { backgroundColor: colors.card }]}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  bar: { flexDirection: "row", alignItems: "center", gap: 8, marginHorizontal: 20, marginBottom: 12 },
  chips: { flexDirection: "row", gap: 8 },
  chip: { justifyContent: "center", maxWidth: 240, minHeight: 40, paddingHorizontal: 16, borderRadius: 20 },
  idle: { opacity: 0.5 },
  menu: { minWidth: 40, minHeight: 40 },
});
