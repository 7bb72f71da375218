// A slider for one number among the settings, which it stores itself. Only dragging the thumb and the two buttons change
// it, so that a touch while scrolling does not.

import { useRef, useState } from "react";
import { StyleSheet, View } from "react-native";
import { Gesture, GestureDetector } from "react-native-gesture-handler";
import { keys } from "@/device/keys";
import { ConfigService } from "@/kit/settings/configService";
import type { NumberKey } from "@/kit/settings/readerSettings";
import { setting } from "@/kit/settings/setting";
import { useT } from "@/locales/i18n";
import { useLanguage } from "@/locales/useLanguage";
import { Button } from "../base/Button";
import { Text } from "../base/Text";
import { useAccent } from "../base/themes";
import { afterSlide } from "./sliderEffects";
import { normalise, type Range, shownValue, storedValue, valueAt } from "./sliderValue";
import { useControlColors } from "./useControlColors";

interface SliderWrapperProps extends Range {
  /** What is set, as a text key: the control's name. */
  title: string;
  mode: NumberKey;
  isReaderSheet?: boolean;
}

const thumbSize = 22;

export function SliderWrapper({ title, mode, isReaderSheet, ...range }: SliderWrapperProps) {
  const { minValue, maxValue, step } = range;
  const t = useT();
  const { isFromRight } = useLanguage();
  const accent = useAccent();
  const colors = useControlColors(isReaderSheet);
  const trackWidth = useRef(1);
  const [value, setValue] = useState(() => setting(mode));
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
      <Button
        kind="icon"
        icon="minus"
        label={`${t(title)}: ${t("Decrease")}`}
        color={colors.text}
        onPress={lower}
      />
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
      <Button
        kind="icon"
        icon="plus"
        label={`${t(title)}: ${t("Increase")}`}
        color={colors.text}
        onPress={raise}
      />
      <Text style={[styles.value, { color: colors.text }]}>{shownValue(value, step)}</Text>
    </View>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: "row", alignItems: "center", flex: 1 },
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
