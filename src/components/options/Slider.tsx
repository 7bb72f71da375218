// A slider that reacts only to dragging its thumb and to the arrow keys, so that touching the track while scrolling
// does not change the value.

import { useTheme } from "expo-router/react-navigation";
import { useRef, useState } from "react";
import { type ColorValue, StyleSheet, View } from "react-native";
import { Gesture, GestureDetector } from "react-native-gesture-handler";
import { keys } from "@/device/screen/keys";
import { useLanguage } from "@/locales/useLanguage";
import { Text } from "../base/Text";
import { useAccent } from "../base/themes";
import { neighbourOf, type Range, shownValue, valueAt } from "./sliderValue";

export interface SliderProps extends Range {
  /** The accessible name, translated. */
  label: string;
  value: number;
  /** Shown instead of the number until the thumb is moved. */
  valueText?: string;
  /** Called when the thumb is released or moved by a key. */
  onCommit: (value: number) => void;
  /** Called with the current value while the thumb is dragged. */
  onDrag?: (value: number) => void;
  /** Appended to the number above the thumb. */
  unit?: string;
  /** Replaces the accent colour and draws the thumb as a ring. */
  color?: ColorValue;
  /** The thumb jumps to where the track is pressed. */
  followsPress?: boolean;
}

const thumbSize = 22;
/** How far a finger or the mouse moves before it is clear what it drags. */
const dragStart = 5;

export function Slider({
  label,
  value,
  valueText,
  onCommit,
  onDrag,
  unit = "",
  color,
  followsPress,
  ...range
}: SliderProps) {
  const { minValue, maxValue, step } = range;
  const { isFromRight } = useLanguage();
  const { colors } = useTheme();
  const accent = useAccent();
  const [dragged, setDragged] = useState<number | null>(null);
  const drag = useRef({ start: 0, value, width: 1 });
  const shown = dragged ?? value;
  const fraction = Math.min(Math.max((shown - minValue) / (maxValue - minValue), 0), 1);

  const share = (distance: number) => (isFromRight ? -distance : distance) / drag.current.width;
  /** Storing a setting can open the book anew, which must not happen for nothing. */
  const change = (next: number) => next !== value && onCommit(next);
  const pan = Gesture.Pan()
    .runOnJS(true)
    // A finger that moves up or down scrolls what the slider stands in.
    .activeOffsetX([-dragStart, dragStart])
    .failOffsetY([-dragStart, dragStart])
    .onStart(() => {
      Object.assign(drag.current, { start: fraction, value });
    })
    .onUpdate(({ translationX }) => {
      const reached = valueAt(drag.current.start + share(translationX), range);
      setDragged(reached);
      onDrag?.(reached);
    })
    .onEnd(({ translationX }, isDone) => {
      const reached = valueAt(drag.current.start + share(translationX), range);
      // Who follows the thumb hears where it has stopped, also if that is where it began.
      if (isDone && (onDrag || reached !== drag.current.value)) onCommit(reached);
    })
    .onFinalize(() => setDragged(null));
  const press = Gesture.Tap()
    .runOnJS(true)
    .enabled(!!followsPress)
    .onEnd(({ x }) => change(valueAt(Number(isFromRight) + share(x), range)));
  const lower = () => change(neighbourOf(value, -1, range));
  const raise = () => change(neighbourOf(value, 1, range));

  const percent = `${fraction * 100}%` as const;
  const ink = color ?? accent.text;
  return (
    <View style={styles.slider}>
      <GestureDetector gesture={press} touchAction="pan-y">
        <View
          style={styles.track}
          onLayout={({ nativeEvent }) => (drag.current.width = nativeEvent.layout.width)}
        >
          <View style={[styles.line, { backgroundColor: colors.notification }]} />
          <View style={[styles.line, { backgroundColor: ink, width: percent }]} />
        </View>
      </GestureDetector>
      <GestureDetector gesture={pan} touchAction="pan-y">
        <View
          role="slider"
          aria-label={label}
          aria-valuemin={minValue}
          aria-valuemax={maxValue}
          aria-valuenow={shown}
          aria-valuetext={dragged === null ? valueText : undefined}
          focusable
          tabIndex={0}
          {...keys({
            ArrowDown: lower,
            ArrowUp: raise,
            ArrowLeft: isFromRight ? raise : lower,
            ArrowRight: isFromRight ? lower : raise,
          })}
          style={[styles.grip, { start: percent }]}
        >
          <View style={[styles.thumb, { borderColor: ink, backgroundColor: color ? colors.card : ink }]} />
          {dragged !== null && (
            <Text isBold style={styles.bubble}>
              {shownValue(dragged, step) + unit}
            </Text>
          )}
        </View>
      </GestureDetector>
    </View>
  );
}

const styles = StyleSheet.create({
  slider: { flex: 1, height: 44, marginHorizontal: thumbSize / 2 },
  track: { flex: 1, justifyContent: "center" },
  line: { position: "absolute", start: 0, width: "100%", height: 4, borderRadius: 2 },
  grip: {
    position: "absolute",
    width: 36,
    height: 44,
    marginStart: -18,
    alignItems: "center",
    justifyContent: "center",
    cursor: "pointer",
  },
  thumb: { width: thumbSize, height: thumbSize, borderRadius: thumbSize / 2, borderWidth: 2 },
  bubble: { position: "absolute", bottom: 36, fontSize: 14, width: 70, textAlign: "center" },
});
