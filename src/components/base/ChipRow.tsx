// A scrollable row of chips to choose one value, with a button that shows all values in a list sheet.

import { useTheme } from "expo-router/react-navigation";
import { useEffect, useRef } from "react";
import { ScrollView, StyleSheet, View } from "react-native";
import { useManagerStore } from "@/stores/managerStore";
import { openListSheet } from "../sheets/sheetRequests";
import { Button } from "./Button";
import { Text } from "./Text";
import { Touchable } from "./Touchable";
import { useAccent } from "./themes";

interface ChipRowProps {
  /** The list sheet's title, translated. */
  title: string;
  /** The `target` of the list sheet's request. */
  target: string;
  /**
   * Each value is also the React key of its chip, so duplicates must not occur.
   */
  values: readonly string[];
  current: string;
  labelOf?: (value: string) => string;
  onChoose: (value: string) => void;
}

/**
 * The choice belongs to the parent: a press or an answer from the sheet only calls onChoose, and
 * the row changes once a new `current` comes in. The effect then scrolls to the chip that holds
 * the `chosen` ref.
 */
export function ChipRow({ title, target, values, current, labelOf = String, onChoose }: ChipRowProps) {
  const { colors } = useTheme();
  const accent = useAccent();
  const isEinkMode = useManagerStore((state) => state.isEinkMode);
  const row = useRef<ScrollView>(null);
  const content = useRef<View>(null);
  // Attached to the current chip alone. It stays null when `current` is not among the values, and
  // then nothing scrolls.
  const chosen = useRef<View>(null);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the selected chip moves when these values change
  useEffect(() => {
    // Stops 50 short of the chip so that part of its predecessor stays visible: a chip at 300
    // scrolls the row to 250. In e-ink mode the row jumps there without animation.
    const bringIntoSight = (x: number) => row.current?.scrollTo({ x: x - 50, animated: !isEinkMode });
    // The delay gives new chips time to be laid out before they are measured. Measuring against
    // the content view yields the place within the row, whatever the scroll position.
    const timer = setTimeout(
      () => content.current && chosen.current?.measureLayout(content.current, bringIntoSight),
      100,
    );
    // When the choice changes again within 100 ms, only the last one scrolls; after unmounting,
    // none does.
    return () => clearTimeout(timer);
  }, [current, values, isEinkMode]);

  // The sheet shows the labels but answers with the raw value, so onChoose gets the same string as
  // from a chip. Without an answer the choice stays as it is.
  const chooseFromList = async () => {
    const list = values.map((name) => ({ label: labelOf(name), value: name, isOwnName: true as const }));
    const answer = await openListSheet({ title, list, target, height: 480 });
    if (answer) onChoose(answer.value);
  };

  return (
    <View style={styles.bar}>
      <ScrollView ref={row} horizontal showsHorizontalScrollIndicator={false}>
        <View ref={content} style={styles.chips}>
          {values.map((name) => (
            <Touchable
              key={name}
              ref={name === current ? chosen : undefined}
              aria-current={name === current}
              onPress={() => onChoose(name)}
              style={[styles.chip, { backgroundColor: colors.card }]}
            >
              <Text
                isBold={name === current}
                numberOfLines={1}
                style={name === current ? { color: accent.text } : styles.idle}
              >
                {labelOf(name)}
              </Text>
            </Touchable>
          ))}
        </View>
      </ScrollView>
      <Button
        kind="icon"
        icon="menu"
        label={title}
        onPress={chooseFromList}
        style={[styles.menu, { backgroundColor: colors.card }]}
      />
    </View>
  );
}

/**
 * The maximum width goes with the single line of text: a long name is cut short instead of filling
 * the row.
 */
const styles = StyleSheet.create({
  bar: { flexDirection: "row", alignItems: "center", gap: 8, marginHorizontal: 20, marginBottom: 12 },
  chips: { flexDirection: "row", gap: 8 },
  chip: { justifyContent: "center", maxWidth: 240, minHeight: 40, paddingHorizontal: 16, borderRadius: 20 },
  idle: { opacity: 0.5 },
  menu: { minWidth: 40, minHeight: 40 },
});
