// How the page is divided for taps, and what a tap in each area does. Every choice is stored at once.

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

const cardRoom = 260;

export function CustomTouchScreen() {
  const t = useT();
  const { colors } = useTheme();
  const window = useWindowDimensions();
  const animated = useManagerStore((state) => !state.isEinkMode);
  const row = useRef<ScrollView>(null);
  const [chosen, setChosen] = useState(() => setting("defaultTouch"));
  useEffect(() => {
    if (Number(chosen) >= 1) row.current?.scrollTo({ x: (Number(chosen) - 1) * cardRoom, animated });
  }, [chosen, animated]);

  const choose = (id: string) => {
    setChosen(id);
    storeChoice("defaultTouch", id);
  };

  return (
    <ThemedView style={styles.screen}>
      <ScreenHeader title={t("Custom touch control")}>
        <Button label={t("Confirm")} onPress={navigation.back} />
      </ScreenHeader>
      <ScrollView>
        <ScrollView
          ref={row}
          horizontal
          showsHorizontalScrollIndicator={false}
          style={styles.row}
          contentContainerStyle={{ paddingHorizontal: (window.width - cardRoom) / 2 }}
        >
          {TouchControlConfig.map((control) => {
            const color = control.id === chosen ? colors.text : colors.notification;
            return (
              <Touchable
                key={control.id}
                aria-label={`${t("Layout")} ${control.id}`}
                aria-current={control.id === chosen}
                onPress={() => choose(control.id)}
                style={[styles.card, { backgroundColor: colors.card, borderColor: color }]}
              >
                <TouchDiagram control={control} color={color} width={236} />
              </Touchable>
            );
          })}
        </ScrollView>
        <View style={styles.column}>
          <Text style={styles.hint}>{t("Select area function")}</Text>
          <SettingsRows rows={TouchActionConfig} onSelect={storeChoice} />
        </View>
      </ScrollView>
    </ThemedView>
  );
}

const styles = StyleSheet.create({
  screen: { flex: 1 },
  // The layouts are numbered from the left in every language.
  row: { direction: "ltr" },
  card: { margin: 10, borderWidth: 2, borderRadius: 10 },
  column: { width: "100%", maxWidth: 720, alignSelf: "center", padding: 20 },
  hint: { fontSize: 16, textAlign: "center", marginBottom: 10 },
});
