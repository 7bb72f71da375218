// The reading statistics: four key figures, a chart of the last week, and a heat map of the last 90 days.

import Feather from "@expo/vector-icons/Feather";
import { useTheme } from "expo-router/react-navigation";
import { ActivityIndicator, StyleSheet, View } from "react-native";
import { durationText, type ReadingSummary, summarizeReading } from "@/kit/library/readingStats";
import { ConfigService } from "@/kit/settings/configService";
import { dayTotals } from "@/kit/settings/readingTimeUtil";
import { useT } from "@/locales/i18n";
import type { TextKey } from "@/locales/textKey";
import { DatabaseService } from "@/services/records/databaseService";
import type { IconName } from "../../base/Button";
import { Text } from "../../base/Text";
import { useAccent } from "../../base/themes";
import { useAsyncValue } from "../../base/useAsyncValue";
import { SettingsPage } from "../SettingsPage";
import { Heatmap } from "./Heatmap";
import { StatsSection } from "./StatsSection";
import { WeekChart } from "./WeekChart";

type Stats = ReadingSummary & { booksRead: number };

/**
 * Each `text` receives the whole statistics, so a new figure needs only a row here and, if
 * necessary, a field in `Stats`. The label is also the React key and has to be unique.
 */
const figures: { label: TextKey; icon: IconName; text: (stats: Stats) => string }[] = [
  { label: "Books read", icon: "bookmark", text: (stats) => String(stats.booksRead) },
  { label: "Total reading time", icon: "pie-chart", text: (stats) => durationText(stats.totalSeconds) },
  { label: "Reading streak (days)", icon: "flag", text: (stats) => String(stats.longestStreak) },
  { label: "Daily average", icon: "clock", text: (stats) => durationText(stats.dailyAverage) },
];

/**
 * Combines two sources: the number of books comes from the database and the stored reading places,
 * the times from the totals for each day.
 */
async function loadStats(): Promise<Stats> {
  // If the database fails, the page shows 0 books read, but still has its times and charts.
  const keys = await DatabaseService.getAllRecordKeys("books").catch(() => []);
  const places = ConfigService.getAllObjectConfig<object | null>("recordLocation");
  // A book counts as read once a non-empty place is stored for it. With the keys a, b and c and
  // the places a: {x: 1}, b: {} and d: {x: 1}, the result is 1: b is empty, c has no place, and d
  // is not in the database. `?? {}` covers both a missing place and `null`.
  const booksRead = keys.filter((key) => Object.keys(places[key] ?? {}).length > 0).length;
  // The current time is taken once for the whole summary, so the last 7 and the last 90 days are
  // counted from the same moment.
  return { booksRead, ...summarizeReading(dayTotals(ConfigService), new Date()) };
}

export function ReadingStats() {
  const t = useT();
  const { colors } = useTheme();
  const accent = useAccent();
  // Empty until `loadStats` has finished, and the spinner is shown for that time. The key figures
  // and both charts use this one result, so they cannot disagree.
  const stats = useAsyncValue(loadStats, []);
  return (
    <SettingsPage title="Reading Stats">
      {stats ? (
        <>
          <View style={styles.figures}>
            {figures.map(({ label, icon, text }) => (
              <View key={label} accessible style={[styles.figure, { backgroundColor: colors.card }]}>
                <Feather aria-hidden name={icon} size={20} color={accent.text} />
                <Text isBold style={styles.value}>
                  {text(stats)}
                </Text>
                {/* With larger text, long words would be broken. */}
                <Text maxFontSize={15} style={styles.label}>
                  {t(label)}
                </Text>
              </View>
            ))}
          </View>
          <StatsSection title="Reading Minutes" span="Last 7 days">
            <WeekChart days={stats.lastWeek} />
          </StatsSection>
          <StatsSection title="Reading Activity" span="Last 90 days">
            <Heatmap days={stats.last90Days} />
          </StatsSection>
        </>
      ) : (
        <ActivityIndicator
          aria-label={t("Loading")}
          size="large"
          color={accent.text}
          style={styles.waiting}
        />
      )}
    </SettingsPage>
  );
}

/**
 * With a basis of 40%, two figures fit in a row and a third would need 120%, so the four wrap into
 * two rows. `flexGrow` then widens each pair to fill its row; a fifth figure would stretch across
 * a row of its own.
 */
const styles = StyleSheet.create({
  figures: { flexDirection: "row", flexWrap: "wrap", gap: 12 },
  figure: { flexBasis: "40%", flexGrow: 1, gap: 6, padding: 16, borderRadius: 12 },
  value: { fontSize: 24 },
  label: { fontSize: 13, opacity: 0.7 },
  waiting: { marginTop: 80 },
});
