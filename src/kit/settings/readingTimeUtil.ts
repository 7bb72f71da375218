// Measures the reading time, in total for each book and for each day.

import type { ConfigStore } from "./configService";

export interface DayReadingStat {
  bookKey: string;
  seconds: number;
}

export interface ReadingPlatform {
  /**
   * Registers a callback for when the page or app is closed without notice; returns the function that unregisters it.
   */
  registerUnloadHandler: (callback: () => void) => () => void;
  onBeforeClose?: () => void;
  /**
   * The longest plausible time between two commits, in milliseconds. After a longer gap the device was asleep, and the
   * time is dropped.
   */
  longestSpan?: number;
}

export class ReadingTimeUtil {
  private bookKey = "";
  /** Start time of the current session in milliseconds; 0 if no session is running. */
  private sessionStart = 0;
  private unregisterUnload: (() => void) | null = null;

  constructor(
    private readonly configService: ConfigStore,
    private readonly platform: ReadingPlatform,
  ) {}

  /** Starts a session. Time of an earlier session that was not committed is dropped. */
  start(bookKey: string): void {
    this.bookKey = bookKey;
    this.sessionStart = Date.now();
    this.unregisterUnload = this.platform.registerUnloadHandler(() => {
      this.commit();
      this.platform.onBeforeClose?.();
    });
  }

  /** Ends the session and adds its time to the book and to the current day. */
  commit(): void {
    if (!this.bookKey || !this.sessionStart) return;
    const elapsed = Date.now() - this.sessionStart;
    this.sessionStart = 0;
    // Also negative, if the clock was set back.
    if (elapsed < 1000 || elapsed > (this.platform.longestSpan ?? Number.POSITIVE_INFINITY)) return;
    const seconds = Math.round(elapsed / 1000);
    const total = this.getTotalSeconds(this.bookKey) + seconds;
    this.configService.setObjectConfig(this.bookKey, total, "readingTime");
    const day = dayKey(new Date());
    this.setDailySeconds(this.bookKey, day, this.getDailySecondsForBook(this.bookKey, day) + seconds);
  }

  stop(): void {
    this.commit();
    this.unregisterUnload?.();
    this.unregisterUnload = null;
    this.bookKey = "";
    this.sessionStart = 0;
  }

  getTotalSeconds(bookKey: string): number {
    return this.configService.getObjectConfig(bookKey, "readingTime", 0);
  }

  getDailySecondsForBook(bookKey: string, day: string): number {
    return this.getDayStats(day).find((stat) => stat.bookKey === bookKey)?.seconds ?? 0;
  }

  getDayStats(day: string): DayReadingStat[] {
    return this.configService.getMapConfig(day, "readingStats").map((entry) => {
      const hyphen = entry.lastIndexOf("-");
      const seconds = Number.parseInt(entry.slice(hyphen + 1), 10) || 0;
      return { bookKey: entry.slice(0, Math.max(hyphen, 0)), seconds };
    });
  }

  getAllDates(): string[] {
    return Object.keys(this.configService.getAllMapConfig("readingStats"));
  }

  private setDailySeconds(bookKey: string, day: string, seconds: number): void {
    const entries = this.configService.getMapConfig(day, "readingStats");
    const others = entries.filter((entry) => !entry.startsWith(`${bookKey}-`));
    this.configService.setOneMapConfig(day, [...others, `${bookKey}-${seconds}`], "readingStats");
  }
}

/** The reading time of all books in seconds, by day. */
export function dayTotals(configService: ConfigStore): Map<string, number> {
  const time = new ReadingTimeUtil(configService, { registerUnloadHandler: () => () => {} });
  const totalOf = (day: string) => time.getDayStats(day).reduce((sum, { seconds }) => sum + seconds, 0);
  return new Map(time.getAllDates().map((day) => [day, totalOf(day)]));
}

/** The local date, such as "2024-05-01". */
export function dayKey(date: Date): string {
  const parts = [date.getFullYear(), date.getMonth() + 1, date.getDate()];
  return parts.map((part) => String(part).padStart(2, "0")).join("-");
}
