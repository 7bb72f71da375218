// A row of a reader's settings page with a slider.

import type { ComponentProps, ReactNode } from "react";
import { StyleSheet, View } from "react-native";
import { Text } from "@/components/base/Text";
import { SliderList } from "@/components/options/optionTables";
import { SliderWrapper } from "@/components/options/SliderWrapper";
import type { NumberKey } from "@/kit/settings/readerSettings";
import { useT } from "@/locales/i18n";

export type SliderRowProps = ComponentProps<typeof SliderWrapper>;

export function SliderRow(slider: SliderRowProps) {
  return (
    <TitledSlider title={slider.title}>
      <SliderWrapper {...slider} />
    </TitledSlider>
  );
}

/** For a slider whose value is no setting. */
export function TitledSlider({ title, children }: { title: string; children: ReactNode }) {
  const t = useT();
  return (
    <View style={styles.row}>
      <Text style={styles.title}>{t(title)}</Text>
      <View style={styles.control}>{children}</View>
    </View>
  );
}

export function sliderOf(mode: NumberKey): SliderRowProps {
  const { optionTitle: title, minValue, maxValue, step } = rowOf(SliderList, mode);
  return { title, mode, minValue, maxValue, step };
}

/** A setting's row in one of the option tables. */
export function rowOf<Row extends { mode: string }>(table: readonly Row[], mode: Row["mode"]): Row {
  const row = table.find((candidate) => candidate.mode === mode);
  if (!row) throw new Error(`No table offers the setting ${mode}`);
  return row;
}

const styles = StyleSheet.create({
  row: { flexDirection: "row", alignItems: "center", minHeight: 55, paddingVertical: 5 },
  title: { flex: 1, fontSize: 16 },
  control: { width: "68%", flexShrink: 1, flexDirection: "row" },
});
