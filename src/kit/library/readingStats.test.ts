/*
 * Checks the reading statistics on totals keyed by date, with a fixed "today" so that results do
 * not depend on when the tests run. `summary` feeds `summarizeReading`, whose 90 days then go
 * through `weeksOf` to test the columns of the chart.
 */
import { afterEach, expect, test, vi } from "vitest";
import { dayLabel, durationText, summarizeReading, weeksOf } from "./readingStats";

afterEach(() => vi.unstubAllEnvs());

/**
 * Months count from 0 in `Date`, so the default day is 7 March 2026.
 */
const summary = (totals: Record<string, number>, today = new Date(2026, 2, 7)) =>
  summarizeReading(new Map(Object.entries(totals)), today);

test("total and average include days older than the chart, but no days without reading", () => {
  expect(summary({})).toMatchObject({ totalSeconds: 0, dailyAverage: 0, longestStreak: 0 });
  // Four days have reading, so the average is 223 / 4 = 55.75, rounded to 56. The two old days are
  // consecutive but too far back to make a streak of 2.
  const old = { "2020-01-01": 100, "2020-01-02": 100 };
  expect(summary({ ...old, "2026-03-05": 20, "2026-03-06": 0, "2026-03-07": 3 })).toMatchObject({
    totalSeconds: 223,
    dailyAverage: 56,
    longestStreak: 1,
  });
});

test("a streak is at most a year long", () => {
  const days = Array.from({ length: 400 }, (_, back) => new Date(Date.UTC(2026, 2, 7 - back)).toISOString());
  expect(summary(Object.fromEntries(days.map((day) => [day.slice(0, 10), 1]))).longestStreak).toBe(365);
});

test.each(["America/New_York", "Pacific/Auckland"])(
  "no day is skipped at the change to or from summer time: %s",
  (zone) => {
    vi.stubEnv("TZ", zone);
    const totals = { "2026-03-07": 1, "2026-03-08": 2, "2026-03-09": 3 };
    // In New York 8 March has 23 hours. Going back 24 hours from 00:30 on the 9th gives 23:30 on
    // the 7th, which would skip a day.
    const { lastWeek, longestStreak, last90Days } = summary(totals, new Date(2026, 2, 9, 0, 30));
    expect(lastWeek.map(({ date }) => dayLabel(date, "en")).join(" ")).toBe("3/3 3/4 3/5 3/6 3/7 3/8 3/9");
    expect(longestStreak).toBe(3);
    // 8 March is a Sunday.
    const lastColumn = weeksOf(last90Days).at(-1) ?? [];
    expect(lastColumn.slice(0, 3).map((day) => day?.seconds)).toEqual([2, 3, undefined]);
  },
);

// Columns start on Sunday. Starting on a Saturday leaves six gaps, and 6 + 90 = 96 cells need 14
// columns.
test.each([
  ["Sunday", 6, 0, 13],
  ["Saturday", 5, 6, 14],
])("90 days that begin on a %s", (_name, today, gaps, columns) => {
  const weeks = weeksOf(summary({}, new Date(2026, 2, today)).last90Days);
  expect([weeks.flat().findIndex(Boolean), weeks.length]).toEqual([gaps, columns]);
});

// The Arabic label holds an invisible right-to-left mark after the 9, which is easily lost when it
// is retyped.
test.each([
  ["en", "3/9"],
  ["de", "9.3."],
  ["fr", "09/03"],
  ["ar", "9‏/3"],
])("a day in %s", (language, label) => {
  expect(dayLabel(new Date(2026, 2, 9), language)).toBe(label);
});

// Seconds are dropped from a minute upwards, while whole hours keep their "0m".
test("durations", () => {
  expect([0, 59, 60, 3_600, 3_661].map(durationText)).toEqual(["0s", "59s", "1m", "1h 0m", "1h 1m"]);
});
