// A slider between a minus and a plus button, followed by its value.

import { StyleSheet, View } from "react-native";
import { useT } from "@/locales/i18n";
import { Button } from "../base/Button";
import { Text } from "../base/Text";
import { Slider, type SliderProps } from "./Slider";
import { neighbourOf, shownValue } from "./sliderValue";

interface StepSliderProps extends SliderProps {
  /** Limits for the buttons, if they are narrower than the slider's range. */
  least?: number;
  most?: number;
  /** The parent component shows the value. */
  isValueHidden?: boolean;
}

export function StepSlider({ least, most, isValueHidden, ...slider }: StepSliderProps) {
  const { label, value, step, minValue, maxValue, unit = "", onCommit } = slider;
  const t = useT();
  const stepBy = (direction: -1 | 1) => {
    const isAtEnd = direction < 0 ? value <= (least ?? minValue) : value >= (most ?? maxValue);
    if (!isAtEnd) onCommit(neighbourOf(value, direction, slider));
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
