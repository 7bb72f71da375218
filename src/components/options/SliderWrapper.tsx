// A slider for one number among the settings, which it stores itself. Only dragging the thumb and the two buttons change
// it, so that a touch while scrolling does not.

import Feather from "@expo/vector-icons/Feather";
import { useRef, useState } from "react";
import { type ColorValue, Pressable, StyleSheet, View } from "react-native";
import { Gesture, GestureDetector } from "react-native-gesture-handler";
import { keys } from "@/device/keys";
import { ConfigService } from "@/kit/settings/configService";
import { useT } from "@/locales/i18n";
import { useLanguage } from "@/locales/useLanguage";
import { Text } from "../base/Text";
import { useAccent } from "../base/themes";
import { afterSlide } from "./sliderEffects";
import { normalise, type Range, shownValue, storedValue, valueAt } from "./sliderValue";
import { useControlColors } from "./useControlColors";

interface SliderWrapperProps extends Range {
  /** What is set, as a text key: the control's name. */
  title: string;
  mode: string;
  defaultValue: string | number;
  isReaderSheet?: boolean;
}

const thumbSize = 22;

export function SliderWrapper({ title, mode, defaultValue, isReaderSheet, ...range }: SliderWrapperProps) {
  const { minValue, maxValue, step } = range;
  const t = useT();
  const { isFromRight } = useLanguage();
  const accent = useAccent();
  const colors = useControlColors(isReaderSheet);
  const trackWidth = useRef(1);
  const [value, setValue] = useState(() =>
    Number.parseFloat(ConfigService.getReaderConfig(mode) || String(defaultValue)),
  );
  const [isDragged, setDragged] = useState(false);
  const latest = useRef(value);
  const start = useRef(0);

  const show = (next: number) => {
    latest.current = next;
    setValue(next);
  };
  const commit = () => {
    ConfigService.setReaderConfig(mode, storedValue(mode, latest.current));
    afterSlide(mode);
  };
  const stepBy = (steps: number) => {
    show(normalise(latest.current + steps * step, range));
    commit();
  };

  const fraction = Math.min(Math.max((value - minValue) / (maxValue - minValue), 0), 1);
  const drag = Gesture.Pan()
    .runOnJS(true)
    .minDistance(0)
    .onStart(() => {
      start.current = fraction;
      setDragged(true);
    })
    .onUpdate(({ translationX }) => {
      const moved = isFromRight ? -translationX : translationX;
      show(valueAt(start.current + moved / trackWidth.current, range));
    })
    .onEnd(() => {
      setDragged(false);
      commit();
    });

  const lower = () => stepBy(-1);
  const raise = () => stepBy(1);

  const percent = `${fraction * 100}%` as const;
  return (
    <View style={styles.row}>
      <StepButton icon="minus" name={`${t(title)}: ${t("Decrease")}`} color={colors.text} onPress={lower} />
      <View
        style={styles.track}
        onLayout={({ nativeEvent }) => (trackWidth.current = nativeEvent.layout.width)}
      >
        <View style={[styles.line, { backgroundColor: colors.faint }]} />
        <View style={[styles.line, { backgroundColor: accent.text, width: percent }]} />
        <GestureDetector gesture={drag}>
          <View
            role="slider"
            aria-label={t(title)}
            aria-valuemin={minValue}
            aria-valuemax={maxValue}
            aria-valuenow={value}
            focusable
            tabIndex={0}
            {...keys({
              ArrowDown: lower,
              ArrowUp: raise,
              ArrowLeft: isFromRight ? raise : lower,
              ArrowRight: isFromRight ? lower : raise,
            })}
            style={[styles.thumb, { start: percent, backgroundColor: accent.text }]}
          >
            {isDragged && (
              <Text style={[styles.bubble, { color: colors.text }]}>{shownValue(value, step)}</Text>
            )}
          </View>
        </GestureDetector>
      </View>
      <StepButton icon="plus" name={`${t(title)}: ${t("Increase")}`} color={colors.text} onPress={raise} />
      <Text style={[styles.value, { color: colors.text }]}>{shownValue(value, step)}</Text>
    </View>
  );
}

interface StepButtonProps {
  icon: "minus" | "plus";
  name: string;
  color: ColorValue;
  onPress: () => void;
}

function StepButton({ icon, name, color, onPress }: StepButtonProps) {
  return (
    <Pressable role="button" aria-label={name} onPress={onPress} style={styles.button}>
      <Feather name={icon} size={18} color={color} />
    </Pressable>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: "row", alignItems: "center", flex: 1 },
  button: { width: 44, height: 44, alignItems: "center", justifyContent: "center" },
  track: { flex: 1, height: 44, justifyContent: "center", marginHorizontal: thumbSize / 2 },
  line: { position: "absolute", start: 0, width: "100%", height: 4, borderRadius: 2 },
  thumb: {
    position: "absolute",
    width: thumbSize,
    height: thumbSize,
    borderRadius: thumbSize / 2,
    marginStart: -thumbSize / 2,
    alignItems: "center",
  },
  bubble: { position: "absolute", bottom: thumbSize + 4, fontSize: 14, minWidth: 50, textAlign: "center" },
  value: { minWidth: 32, textAlign: "right" },
});
