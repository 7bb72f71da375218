/*
 * Runs the schedule on fake interval timers and counts in `requests` how often the store's
 * `refreshing` turns from false to true. While the flag stays set nothing more is counted, so a
 * test calls `finishSync` before it expects another sync.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { ConfigService } from "@/kit/settings/configService";
import { useManagerStore } from "@/stores/managerStore";
import { setupScheduledSync } from "./syncSchedule";

let requests = 0;
/** Stands for the sync runner, which resets these flags when a sync has ended. */
const finishSync = () => useManagerStore.setState({ refreshing: false, autoRefreshing: false });
const minutes = (count: number) => vi.advanceTimersByTime(count * 60_000);

beforeEach(() => {
  vi.useFakeTimers({ toFake: ["setInterval", "clearInterval"] });
  finishSync();
  ConfigService.setReaderConfig("disableAutoSync", "no");
  requests = 0;
  const stop = useManagerStore.subscribe((state, before) => {
    if (state.refreshing && !before.refreshing) requests += 1;
  });
  // Vitest runs a function returned from `beforeEach` after the test, which ends this
  // subscription.
  return stop;
});
afterEach(() => vi.useRealTimers());

it("syncs every five minutes, never while a sync runs, until it is switched off", () => {
  ConfigService.setReaderConfig("scheduledSyncInterval", "5");
  setupScheduledSync();
  minutes(4.9);
  expect(requests).toBe(0);
  // The clock now stands at 14.9 minutes: the tick at 5 started a sync, and the one at 10 found
  // `refreshing` still set.
  minutes(10);
  expect(requests).toBe(1);
  finishSync();
  ConfigService.setReaderConfig("scheduledSyncInterval", "60");
  // The tick at 15 comes although the setting now says 60, because the running timer keeps its
  // period.
  minutes(5);
  expect(requests).toBe(2);
  finishSync();
  ConfigService.setReaderConfig("disableAutoSync", "yes");
  minutes(5);
  // A stopped schedule does not start again.
  ConfigService.setReaderConfig("disableAutoSync", "no");
  minutes(60);
  expect(requests).toBe(2);
});

it.each(["", "0", "-5", "soon", "99999999999"])("has no timer that never rests: interval %j", (interval) => {
  ConfigService.setReaderConfig("scheduledSyncInterval", interval);
  const stop = setupScheduledSync();
  minutes(60);
  stop();
  expect(requests).toBe(0);
});
