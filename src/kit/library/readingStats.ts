// Reading statistics, computed from the seconds read on each day. Days are calendar days in local time, which may have
// 23 or 25 hours.

import { dayKey } from "../settings/readingTimeUtil";

export interface ReadingDay {
  date: Date;
  seconds: number;
}

export interface ReadingSummary {
  totalSeconds: number;
  /** Average seconds per day, counting only days with reading time. */
  dailyAverage: number;
  /** Longest run of consecutive days with reading time, within the last 365 days. */
  longestStreak: number;
  /** Both lists end with today. */
  lastWeek: ReadingDay[];
  last90Days: ReadingDay[];
}

export function summarizeReading(totals: ReadonlyMap<string, number>, today: Date): ReadingSummary {
  const year = Array.from({ length: 365 }, (_, at) => {
    const date = new Date(today.getFullYear(), today.getMonth(), today.getDate() - 364 + at, 12);
    return { date, seconds: totals.get(dayKey(date)) ?? 0 };
  });
  let [streak, longestStreak] = [0, 0];
  for (const { seconds } of year) {
    streak = seconds > 0 ? streak + 1 : 0;
    longestStreak = Math.max(longestStreak, streak);
  }
  const read = [...totals.values()].filter((seconds) => seconds > 0);
  const totalSeconds = read.reduce((sum, seconds) => sum + seconds, 0);
  return {
    totalSeconds,
    dailyAverage: Math.round(totalSeconds / Math.max(read.length, 1)),
    longestStreak,
    lastWeek: year.slice(-7),
    last90Days: year.slice(-90),
  };
}

/** Splits days into weeks from Sunday to Saturday. The first and the last week are padded with undefined. */
export function weeksOf(days: ReadingDay[]): (ReadingDay | undefined)[][] {
  const lead = days[0]?.date.getDay() ?? 0;
  return Array.from({ length: Math.ceil((lead + days.length) / 7) }, (_, week) =>
    Array.from({ length: 7 }, (_, weekday) => days[week * 7 + weekday - lead]),
  );
}

export function durationText(seconds: number): string {
  if (seconds < 60) return `${seconds}s`;
  const [hours, minutes] = [Math.floor(seconds / 3600), Math.floor((seconds % 3600) / 60)];
  return hours > 0 ? `${hours}h ${minutes}m` : `${minutes}m`;
}

/** Day and month as they are written in a language. */
export const dayLabel = (date: Date, language: string): string =>
  date.toLocaleDateString(`${language}-u-nu-latn`, { month: "numeric", day: "numeric" });
