// Checks how the app's light and dark mode affect the colours of books.

import { beforeEach, expect, it, vi } from "vitest";
import { ConfigService } from "@/kit/settings/configService";
import type { SettingKey } from "@/kit/settings/readerSettings";
import { selectAppearance } from "./appearance";
import { clearLegacyPageColors } from "./skinColors";

/**
 * Reads the two page colours back from the configuration after a skin is chosen or old colours are
 * cleared. The first table checks which colours each skin leaves behind, the second which stored
 * colours clearLegacyPageColors removes. Both run on fake timers, which control the clock as well.
 */
const pageColors = () =>
  (["backgroundColor", "textColor"] as const).map((key) => ConfigService.getReaderConfig(key));
const white = ["rgba(255,255,255,1)", "rgba(0,0,0,1)"] as const;

beforeEach(() => {
  vi.useFakeTimers();
  // Empties the settings, so that no case sees colours or a skin stored by the one before.
  ConfigService.setAllObjectConfig({}, "readerConfig");
  // Vitest calls a function returned from beforeEach after the test.
  return () => vi.useRealTimers();
});

it.each([
  ["night", ["rgba(44,47,49,1)", "rgba(255,255,255,1)"]],
  ["light", white],
  ["system", ["", ""]],
])("with appSkin %j, books have the colours %j", (skin, colors) => {
  // The device counts as dark in every case, so the result for "light" shows that the chosen skin
  // decides and not the device.
  ConfigService.setReaderConfig("isOSNight", "yes");
  selectAppearance("appSkin", skin);
  expect(pageColors()).toEqual(colors);
});

it.each([
  ["stored by the choice to follow the system", "system", 0, ["", ""]],
  ["chosen later", "system", 60_000, white],
  ["of the light skin", "light", 0, white],
])(
  "removes colours stored by older versions only if the user has not chosen them: %s",
  (_, skin, later, expected) => {
    const store = (key: SettingKey, value: string) => ConfigService.setReaderConfig(key, value);
    store("appSkin", skin);
    // Sets the time between storing the skin and storing the colours. With "system", white is
    // removed at a distance of 0 and kept after 60 seconds; with "light" it is kept even at 0.
    vi.advanceTimersByTime(later);
    store("backgroundColor", white[0]);
    store("textColor", white[1]);
    clearLegacyPageColors();
    expect(pageColors()).toEqual(expected);
  },
);
