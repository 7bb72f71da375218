/*
 * Runs the reader's brightness functions against a fake screen: one number from 0 to 1 that the
 * mocked device calls read and write. Each test puts values in the settings, applies and restores,
 * and compares that number.
 */
import { beforeEach, expect, it, vi } from "vitest";
import { ConfigService } from "@/kit/settings/configService";
import { clearSettings, storeSettings } from "../../../test/settings";
import { applyReaderBrightness, restoreOriginalBrightness } from "./readerBrightness";

const screen = vi.hoisted(() => ({ brightness: 0.7 }));
vi.mock("@/device/screen/screenBrightness", () => ({
  getScreenBrightness: async () => screen.brightness,
  setScreenBrightness: async (value: number) => {
    screen.brightness = value;
  },
  restoreScreenBrightness: async (original: number) => {
    screen.brightness = original;
  },
}));

beforeEach(() => {
  screen.brightness = 0.7;
  clearSettings();
});

// Settings are in per cent: "150" is clamped to 1, and "40" wins over "35". With "abc" or
// automatic brightness nothing is set.
it.each([
  [{ systemBrightness: "150" }, 1],
  [{ systemBrightness: "-5" }, 0],
  [{ systemBrightness: "40", brightness: "35" }, 0.4],
  [{ brightness: "35" }, 0.35],
  [{ systemBrightness: "abc" }, 0.7],
  [{ systemBrightness: "40", isAutoBrightness: "yes" }, 0.7],
])("applies the brightness for %o, and restores the original one afterwards", async (settings, expected) => {
  storeSettings(settings);
  await applyReaderBrightness();
  expect(screen.brightness).toBe(expected);
  // Applying twice must not store the changed value as the original.
  await applyReaderBrightness();
  await restoreOriginalBrightness();
  expect(screen.brightness).toBe(0.7);
});

it("restores the original brightness after the app was killed", async () => {
  // An original that is already stored wins over the screen's current 0.7.
  ConfigService.setReaderConfig("originalSystemBrightness", "90");
  ConfigService.setReaderConfig("brightness", "20");
  await applyReaderBrightness();
  await restoreOriginalBrightness();
  expect(screen.brightness).toBe(0.9);
});

it("keeps the original brightness when one reader replaces another", async () => {
  ConfigService.setReaderConfig("brightness", "20");
  await applyReaderBrightness();
  // Even without await, the queue finishes this restore before the next apply reads the screen.
  void restoreOriginalBrightness();
  await applyReaderBrightness();
  expect(screen.brightness).toBe(0.2);
  await restoreOriginalBrightness();
  expect(screen.brightness).toBe(0.7);
});
