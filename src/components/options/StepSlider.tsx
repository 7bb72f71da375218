// A slider between a minus and a plus button, with its value at the end.

import { StyleSheet, View } from "react-native";
import { useT } from "@/locales/i18n";
import { Button } from "../base/Button";
import { Text } from "../base/Text";
import { Slider, type SliderProps } from "./Slider";
import { normalise, shownValue } from "./sliderValue";

interface StepSliderProps extends SliderProps {
  /** Where the buttons stop, if that is before the slider's ends. */
  least?: number;
  most?: number;
  /** Its owner shows it. */
  isValueHidden?: boolean;
}

export function StepSlider({ least, most, isValueHidden, ...slider }: StepSliderProps) {
  const { label, value, step, minValue, maxValue, unit = "", onCommit } = slider;
  const t = useT();
  const stepBy = (steps: number) => {
    const isAtEnd = steps < 0 ? value <= (least ?? minValue) : value >= (most ?? maxValue);
    if (!isAtEnd) onCommit(normalise(value + steps * step, slider));
  };
  return (
    <View style={styles.row}>
      <Button kind="icon" icon="minus" label={`${label}: ${t("Decrease")}`} onPress={() => stepBy(-1)} />
      <Slider {...slider} />
      <Button kind="icon" icon="plus" label={`${label}: ${t("Increase")}`} onPress={() => stepBy(1)} />
      {!isValueHidden && (
        <Text style={styles.value}>{slider.valueText ? "" : shownValue(value, step) + unit}</Text>
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: "row", alignItems: "center", flex: 1 },
  value: { minWidth: 32, textAlign: "right" },
});
