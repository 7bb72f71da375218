// The settings screen for tap zones: the page's layout, and the action for a tap in each zone. Changes are stored at
// once.

import { useTheme } from "expo-router/react-navigation";
import { useEffect, useRef, useState } from "react";
import { ScrollView, StyleSheet, useWindowDimensions, View } from "react-native";
import { setting } from "@/kit/settings/setting";
import { useT } from "@/locales/i18n";
import { navigation } from "@/services/navigation";
import { useManagerStore } from "@/stores/managerStore";
import { Button } from "../base/Button";
import { ScreenHeader } from "../base/ScreenHeader";
import { Text } from "../base/Text";
import { Touchable } from "../base/Touchable";
import { View as ThemedView } from "../base/View";
import { SettingsRows } from "../settings/SettingsRows";
import { storeChoice } from "../settings/storeChoice";
import { TouchDiagram } from "./TouchDiagram";
import { TouchActionConfig, TouchControlConfig } from "./touchControlConfig";

/** The width of a card: in a row that is swiped, and in wide windows, where the cards wrap. */
const cardRoom = { swiped: 260, beside: 184 };
/**
 * The part of a card's width that is not diagram: a margin of 10 and a border of 2 on both sides,
 * as in `styles.card`. A swiped card thus has a diagram of 236 and takes up exactly 260. The
 * scroll positions rely on that, so change these values together.
 */
const frameWidth = 24;

export function CustomTouchScreen() {
  const t = useT();
  const { colors } = useTheme();
  const window = useWindowDimensions();
  const animated = useManagerStore((state) => !state.isEinkMode);
  const row = useRef<ScrollView>(null);
  // Cards wrap from a width of 552, where three fit beside each other. Rows have three or six
  // cards and nothing between: a window of 800 still gets three, and six need 1104.
  const isWide = window.width >= 3 * cardRoom.beside;
  const inLine = window.width >= 6 * cardRoom.beside ? 6 : 3;
  const [chosen, setChosen] = useState(() => setting("defaultTouch"));
  // Brings the chosen card to the centre, at first and after each choice. The row's side padding
  // centres card 1 at position 0, so card 3 is centred at 2 × 260 = 520. A choice below 1 or
  // without a number does not scroll, nor does the wide form, where the ref is empty. On e-ink the
  // row jumps without animation.
  useEffect(() => {
    if (Number(chosen) >= 1) row.current?.scrollTo({ x: (Number(chosen) - 1) * cardRoom.swiped, animated });
  }, [chosen, animated]);

  // The state moves the highlight and the row at once, and `storeChoice` keeps the choice for
  // later.
  const choose = (id: string) => {
    setChosen(id);
    storeChoice("defaultTouch", id);
  };

  // Built once for both forms, which differ only in the diagram's width. The border and the
  // diagram share one colour, so the chosen card stands out as a whole.
  const cards = TouchControlConfig.map((control) => {
    const color = control.id === chosen ? colors.text : colors.notification;
    return (
      <Touchable
        key={control.id}
        aria-label={`${t("Layout")} ${control.id}`}
        aria-current={control.id === chosen}
        onPress={() => choose(control.id)}
        style={[styles.card, { backgroundColor: colors.card, borderColor: color }]}
      >
        <TouchDiagram
          control={control}
          color={color}
          width={(isWide ? cardRoom.beside : cardRoom.swiped) - frameWidth}
        />
      </Touchable>
    );
  });

  // The button only goes back, since each choice has been stored by then. The list of actions
  // below hands its changes to the same `storeChoice`.
  return (
    <ThemedView style={styles.screen}>
      <ScreenHeader title={t("Custom touch control")}>
        <Button label={t("Confirm")} onPress={navigation.back} />
      </ScreenHeader>
      <ScrollView>
        {isWide ? (
          <View style={[leftToRight, styles.lines, { width: inLine * cardRoom.beside }]}>{cards}</View>
        ) : (
          <ScrollView
            ref={row}
            horizontal
            showsHorizontalScrollIndicator={false}
            style={leftToRight}
            contentContainerStyle={{ paddingHorizontal: (window.width - cardRoom.swiped) / 2 }}
          >
            {cards}
          </ScrollView>
        )}
        <View style={styles.column}>
          <Text style={styles.hint}>{t("Select area function")}</Text>
          <SettingsRows rows={TouchActionConfig} onSelect={storeChoice} />
        </View>
      </ScrollView>
    </ThemedView>
  );
}

// The layouts are numbered from left to right in all languages. While developing, `StyleSheet.create` reports this
// property as an error in a browser.
const leftToRight = { direction: "ltr" } as const;

const styles = StyleSheet.create({
  screen: { flex: 1 },
  lines: { flexDirection: "row", flexWrap: "wrap", alignSelf: "center" },
  card: { margin: 10, borderWidth: 2, borderRadius: 10 },
  column: { width: "100%", maxWidth: 720, alignSelf: "center", padding: 20 },
  hint: { fontSize: 16, textAlign: "center", marginBottom: 10 },
});
