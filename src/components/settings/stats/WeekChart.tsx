// A bar or line chart of the minutes read on each day. Each day is a button that shows its value.

import { useTheme } from "expo-router/react-navigation";
import { useEffect, useState } from "react";
import { Animated, type LayoutRectangle, StyleSheet, View } from "react-native";
import { dayLabel, type ReadingDay } from "@/kit/library/readingStats";
import { useT } from "@/locales/i18n";
import { useLanguage } from "@/locales/useLanguage";
import { useManagerStore } from "@/stores/managerStore";
import { Button } from "../../base/Button";
import { MaxFontSize, Text } from "../../base/Text";
import { Touchable } from "../../base/Touchable";
import { AreaLine } from "./AreaLine";

/**
 * The plot, the drawn bars, the line chart and the scale lines all use this height, so a value
 * lands at the same level in each of them.
 */
const HEIGHT = 180;
/**
 * Counts the gaps between scale lines, not the lines: three sections give four lines, including
 * the one at zero.
 */
const SECTIONS = 3;
/**
 * Each name is at once the state value, the React key and the text key that is translated for its
 * tab.
 */
const charts = ["Bar Chart", "Line Chart"] as const;

/**
 * The drawing lies in one absolutely positioned layer, and a row of equally wide touchable columns
 * lies over it. A day can therefore be pressed anywhere in its column, even above a short bar or
 * where no minutes were read. Bars and line use the same computed heights, so switching charts
 * never changes the scale.
 */
export function WeekChart({ days }: { days: ReadingDay[] }) {
  const t = useT();
  const { tag } = useLanguage();
  const { colors } = useTheme();
  const isDark = useManagerStore((state) => state.isDarkMode);
  const isEink = useManagerStore((state) => state.isEinkMode);
  const [chart, setChart] = useState<(typeof charts)[number]>("Bar Chart");
  // Holds the label of the day whose value is shown, or undefined for none. Pressing the same day
  // again clears it. Labels also serve as React keys, so the days passed in need distinct labels.
  const [chosen, setChosen] = useState<string>();
  // The measured layout of the first column, from which the centres of the others are computed, as
  // all are equally wide. With x 0 and width 50, the centres are 25, 75, 125. With x 300, as in a
  // right-to-left week, they are 325, 275, 225. Until it is measured, no line is drawn.
  const [first, setFirst] = useState<LayoutRectangle>();
  // The vertical scale of the drawing, from 0 (flat) to 1 (full height). In e-ink mode it starts
  // at 1, because no animation will raise it.
  const [growth] = useState(() => new Animated.Value(isEink ? 1 : 0));

  // biome-ignore lint/correctness/useExhaustiveDependencies: the animation restarts when another chart is chosen
  useEffect(() => {
    if (isEink) return;
    // The value is still 1 after an earlier run, so without this reset the next chart would appear
    // at full height at once.
    growth.setValue(0);
    Animated.timing(growth, { toValue: 1, duration: 400, useNativeDriver: false }).start();
  }, [chart]);

  // Rounds to whole minutes, so 29 seconds count as 0 and 30 seconds as 1.
  const minutesOf = ({ seconds }: ReadingDay) => Math.round(seconds / 60);
  // Leaves room for the tip above the highest bar. With a longest day of 40 minutes, the top is 60
  // and that bar is 120 of 180 high. The 1 keeps the top at 2 or more for an empty list or a week
  // without reading, so the heights are never divided by zero.
  const top = Math.ceil(1.5 * Math.max(1, ...days.map(minutesOf)));
  const columns = days.map((day) => ({
    label: dayLabel(day.date, tag),
    value: `${minutesOf(day)}m`,
    height: (minutesOf(day) / top) * HEIGHT,
  }));
  // Fractions of the top: 0, 1/3, 2/3 and 1. Below a top of 10 the labels keep one decimal, as
  // whole numbers would be too coarse: a top of 2 gives 0m, 0.7m, 1.3m and 2m.
  const levels = Array.from({ length: SECTIONS + 1 }, (_, level) => level / SECTIONS);
  const lineColor = isEink ? colors.text : isDark ? "#ffb066" : "#ff6b1a";
  // In right-to-left layouts, the days' positions start at the right edge.
  const centreOf = ({ x, width }: LayoutRectangle, at: number) => x + width * (0.5 + (x > width ? -at : at));

  return (
    <>
      <MaxFontSize value={15}>
        <View role="tablist" style={[styles.tabs, { backgroundColor: colors.background }]}>
          {charts.map((name) => (
            <Button
              key={name}
              role="tab"
              aria-selected={name === chart}
              kind={name === chart ? "primary" : "plain"}
              color={name === chart ? undefined : colors.text}
              label={t(name)}
              onPress={() => setChart(name)}
              style={styles.share}
            />
          ))}
        </View>
      </MaxFontSize>
      <View style={styles.plot}>
        {levels.map((level) => (
          <View key={level} aria-hidden style={[styles.level, { bottom: level * HEIGHT }]}>
            <Text
              style={[styles.small, styles.scale]}
            >{`${Number((top * level).toFixed(top < 10 ? 1 : 0))}m`}</Text>
            <View style={[styles.rule, { backgroundColor: colors.notification }]} />
          </View>
        ))}
        <View style={styles.columns}>
          <Animated.View style={[styles.drawing, { transform: [{ scaleY: growth }] }]}>
            {chart === "Bar Chart"
              ? columns.map(({ label, height }) => (
                  <View key={label} style={[styles.bar, { height, backgroundColor: colors.text }]} />
                ))
              : first && (
                  <AreaLine
                    color={lineColor}
                    width={first.width * columns.length}
                    height={HEIGHT}
                    points={columns.map(({ height }, at) => ({ x: centreOf(first, at), y: HEIGHT - height }))}
                  />
                )}
          </Animated.View>
          {columns.map(({ label, value, height }, at) => (
            <Touchable
              key={label}
              aria-label={`${label}: ${value}`}
              onLayout={at === 0 ? ({ nativeEvent }) => setFirst(nativeEvent.layout) : undefined}
              onPress={() => setChosen(label === chosen ? undefined : label)}
              style={styles.column}
            >
              {label === chosen && chart === "Line Chart" && (
                <View style={[styles.pointer, { backgroundColor: lineColor }]} />
              )}
              {label === chosen && (
                <View style={[styles.tip, { bottom: height + 8, backgroundColor: colors.text }]}>
                  <Text isBold style={[styles.tipText, { color: colors.card }]}>{`${value}\n${label}`}</Text>
                </View>
              )}
            </Touchable>
          ))}
        </View>
      </View>
      <View aria-hidden style={styles.days}>
        {columns.map(({ label }) => (
          <Text key={label} maxFontSize={12} style={[styles.small, styles.share]}>
            {label}
          </Text>
        ))}
      </View>
    </>
  );
}

/**
 * The scale labels have this width, and the columns and day names start after it, which keeps each
 * name under its column.
 */
const SCALE_WIDTH = 40;

/**
 * Scale lines have no height and centre their content, so each rule sits exactly at its value. The
 * drawing scales from its bottom edge, so bars grow upwards from zero.
 */
const styles = StyleSheet.create({
  tabs: { flexDirection: "row", borderRadius: 22 },
  share: { flex: 1 },
  plot: { height: HEIGHT, marginTop: 24 },
  level: { position: "absolute", start: 0, end: 0, height: 0, flexDirection: "row", alignItems: "center" },
  scale: { width: SCALE_WIDTH },
  rule: { flex: 1, height: 1, opacity: 0.5 },
  columns: { flex: 1, flexDirection: "row", marginStart: SCALE_WIDTH },
  drawing: {
    position: "absolute",
    width: "100%",
    height: HEIGHT,
    flexDirection: "row",
    alignItems: "flex-end",
    transformOrigin: "bottom",
  },
  bar: { flex: 1, marginHorizontal: 3, borderRadius: 6 },
  column: { flex: 1, alignItems: "center" },
  pointer: { width: 1, height: HEIGHT },
  tip: { position: "absolute", paddingHorizontal: 4, paddingVertical: 4, borderRadius: 6 },
  tipText: { fontSize: 11, textAlign: "center" },
  days: { flexDirection: "row", marginStart: SCALE_WIDTH, marginTop: 8 },
  small: { fontSize: 11, opacity: 0.7, textAlign: "center" },
});
