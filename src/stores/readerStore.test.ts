/*
 * Runs the reader store's sleep timer on a fake clock and re-reads its mirrored settings; all
 * tests share one store, so state carries over between them.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { ConfigService } from "@/kit/settings/configService";
import { useReaderStore } from "./readerStore";

const now = () => useReaderStore.getState();

beforeEach(() => {
  vi.useFakeTimers();
  now().setIsAudioPlaying(true);
});
afterEach(() => vi.useRealTimers());

it("ends read-aloud one second after the sleep timer has run out", () => {
  now().startTimer(90);
  now().startTimer(60);
  vi.advanceTimersByTime(1_000);
  expect(now().timerValue).toBe(59);
  vi.advanceTimersByTime(59_000);
  // At 60 seconds `left` is 0, which still counts as running; the next tick makes it -1 and ends
  // playback.
  expect(now()).toMatchObject({ timerValue: 0, isAudioPlaying: true });
  vi.advanceTimersByTime(1_000);
  expect(now().isAudioPlaying).toBe(false);
});

it("counts the time that the device slept, and stops where it is told to", () => {
  now().startTimer(600);
  // Moves the clock without firing a timer, so the next tick finds 301 seconds gone: 600 - 301 =
  // 299.
  vi.setSystemTime(Date.now() + 300_000);
  vi.advanceTimersByTime(1_000);
  expect(now().timerValue).toBe(299);
  now().stopTimer();
  vi.advanceTimersByTime(600_000);
  expect(now()).toMatchObject({ timerValue: 299, isAudioPlaying: true });
});

it("takes up a changed setting when it is fetched", () => {
  ConfigService.setReaderConfig("mobileMargin", "-10");
  // Not a number, so the fetch must give 20 instead of NaN.
  ConfigService.setReaderConfig("footerMargin", "wide");
  now().fetchMobileMargin();
  now().fetchFooterMargin();
  expect(now()).toMatchObject({ mobileMargin: -10, footerMargin: 20 });
});
