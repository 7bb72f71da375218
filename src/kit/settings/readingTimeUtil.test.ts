/*
 * Checks how spans between `start` and `commit` become seconds per book and per day. `read` plays
 * one session by moving a fake clock. The results are kept in the shared `ConfigService`, so both
 * of its maps are emptied before each test.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { ConfigService } from "./configService";
import { ReadingTimeUtil } from "./readingTimeUtil";

const unregister = vi.fn();
const today = "2024-05-01";
let util: ReadingTimeUtil;

beforeEach(() => {
  vi.useFakeTimers({ toFake: ["Date"], now: new Date(2024, 4, 1, 12) });
  ConfigService.removeItem("readingTime");
  ConfigService.removeItem("readingStats");
  util = new ReadingTimeUtil(ConfigService, { registerUnloadHandler: () => unregister });
});
afterEach(() => vi.useRealTimers());

function read(bookKey: string, milliseconds: number): void {
  util.start(bookKey);
  vi.setSystemTime(Date.now() + milliseconds);
  util.commit();
  // The first commit has set the session start to 0, so this one must add nothing.
  util.commit();
}

test.each([
  [999, 0],
  [1000, 1],
  [2500, 3],
  [-60_000, 0],
])("%i ms count as %i seconds", (milliseconds, seconds) => {
  read("1", milliseconds);

  expect(util.getTotalSeconds("1")).toBe(seconds);
  expect(util.getDailySecondsForBook("1", today)).toBe(seconds);
});

test("hours in which the computer slept with a book open are not counted", () => {
  util = new ReadingTimeUtil(ConfigService, {
    registerUnloadHandler: () => unregister,
    longestSpan: 120_000,
  });
  read("1", 60_000);
  read("1", 8 * 3_600_000);
  read("1", 30_000);

  expect(util.getTotalSeconds("1")).toBe(90);
});

test("a day has one entry for each book, the one read last at the end", () => {
  read("1", 30_000);
  // Its entry `11-5` does not begin with `1-`, so the next commit for book 1 leaves it in place.
  read("11", 5_000);
  read("1", 30_000);

  expect(util.getDayStats(today)).toEqual([
    { bookKey: "11", seconds: 5 },
    { bookKey: "1", seconds: 60 },
  ]);
  expect(util.getTotalSeconds("1")).toBe(60);
});

test("reading past midnight counts for the new day, and damaged entries are ignored", () => {
  ConfigService.setOneMapConfig("2024-05-02", ["1-x"], "readingStats");
  vi.setSystemTime(new Date(2024, 4, 1, 23, 50));
  expect(util.getDailySecondsForBook("1", "2024-05-02")).toBe(0);

  // 20 minutes from 23:50 end at 00:10. The day is taken at the commit, so all 1200 seconds go to
  // 2 May, and `1-x`, which reads as 0, is replaced.
  read("1", 1_200_000);

  expect(util.getAllDates()).toEqual(["2024-05-02"]);
  expect(util.getDailySecondsForBook("1", "2024-05-02")).toBe(1200);
});

test("stopping twice counts the time once", () => {
  util.stop();
  // No earlier test calls `stop`, so the mock shared by the tests has no calls yet.
  expect(unregister).not.toHaveBeenCalled();
  util.start("1");
  vi.setSystemTime(Date.now() + 5_000);
  util.stop();
  util.stop();

  expect(unregister).toHaveBeenCalledTimes(1);
  expect(util.getTotalSeconds("1")).toBe(5);
});
