// A calendar heat map of the reading time: one cell for each day, one column for each week.

import { useTheme } from "expo-router/react-navigation";
import { StyleSheet, View } from "react-native";
import { dayLabel, durationText, type ReadingDay, weeksOf } from "@/kit/library/readingStats";
import { useT } from "@/locales/i18n";
import { useLanguage } from "@/locales/useLanguage";
import { useManagerStore } from "@/stores/managerStore";
import { Text } from "../../base/Text";

/** The minimum seconds for each shade. */
const steps = [1, 300, 900, 1_800];

/**
 * Each list has one shade for each entry of `steps`, in the same order. In both modes the shades
 * move away from the background as the time grows: darker on light, brighter on dark.
 */
const greens = {
  light: ["#9be9a8", "#40c463", "#30a14e", "#216e39"],
  dark: ["#0e4429", "#006d32", "#26a641", "#39d353"],
};
/** Used in e-ink mode, where some of the greens would look the same. */
const greys = {
  light: ["#c8c8c8", "#909090", "#555555", "#000000"],
  dark: ["#585858", "#8c8c8c", "#c4c4c4", "#ffffff"],
};

/**
 * The entries pair each index, as a string, with its letter, such as ["1", "M"]. The index serves
 * as the React key, which the repeated "" could not, and later as the position in a week, where 0
 * is Sunday.
 */
const weekdays = Object.entries(["", "M", "", "W", "", "F", ""]);

export function Heatmap({ days }: { days: ReadingDay[] }) {
  const t = useT();
  const { tag } = useLanguage();
  const { colors } = useTheme();
  const isDark = useManagerStore((state) => state.isDarkMode);
  const isEink = useManagerStore((state) => state.isEinkMode);
  const shades = (isEink ? greys : greens)[isDark ? "dark" : "light"];
  // Takes the highest step that is reached: 600 seconds pass 1 and 300 but not 900, which gives
  // index 1, the second shade. For 0 seconds the index is -1, no shade is found and the background
  // colour is used. The legend passes the steps themselves through this function, so it always
  // agrees with the cells.
  const paint = (seconds: number) => ({
    backgroundColor: shades[steps.findLastIndex((least) => seconds >= least)] ?? colors.background,
    borderColor: colors.notification,
    borderWidth: isEink ? 1 : 0,
  });
  // The text alternative for screen readers. Days without reading return an empty list, which
  // `flatMap` drops; if no day is left, the label gives a duration of zero instead.
  const told = days.flatMap(({ date, seconds }) =>
    seconds > 0 ? `${dayLabel(date, tag)}: ${durationText(seconds)}` : [],
  );
  // Weeks are columns, but the view is built row by row, so the loop over weekdays is outside and
  // picks one day from every week.
  const weeks = Object.entries(weeksOf(days));
  return (
    <View
      accessible
      role="img"
      aria-label={`${t("Reading Activity")}. ${told.join(", ") || durationText(0)}`}
    >
      {weekdays.map(([weekday, letter]) => (
        <View key={weekday} style={styles.row}>
          <Text style={[styles.small, styles.weekday]}>{letter}</Text>
          {weeks.map(([number, week]) => {
            // A week can lack this day, for example where the period starts midweek. The cell then
            // stays unpainted, but its place keeps the column aligned.
            const day = week[Number(weekday)];
            return (
              <View key={number} style={styles.place}>
                <View style={[styles.cell, day && paint(day.seconds)]} />
              </View>
            );
          })}
        </View>
      ))}
      <View style={styles.legend}>
        <Text style={styles.small}>{t("Less reading time")}</Text>
        {[0, ...steps].map((seconds) => (
          <View key={seconds} style={[styles.cell, styles.sample, paint(seconds)]} />
        ))}
        <Text style={styles.small}>{t("More reading time")}</Text>
      </View>
    </View>
  );
}

/**
 * `place` shares the width equally among the weeks, and the aspect ratio makes each cell square.
 * The fixed width of `weekday` lines up the rows that have no letter.
 */
const styles = StyleSheet.create({
  row: { flexDirection: "row", alignItems: "center", gap: 4, marginBottom: 4 },
  weekday: { width: 16 },
  place: { flex: 1 },
  cell: { aspectRatio: 1, borderRadius: 3 },
  legend: { flexDirection: "row", alignItems: "center", justifyContent: "flex-end", gap: 4, marginTop: 8 },
  sample: { width: 12 },
  small: { fontSize: 11, opacity: 0.7 },
});
