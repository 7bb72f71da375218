// While a book is open the screen has the brightness that the reader chose; afterwards it gets its own one back. The
// setting `originalSystemBrightness` holds that, in per cent, from the first change until the screen is restored.

import { getScreenBrightness, setScreenBrightness } from "@/device/screenBrightness";
import { ConfigService } from "@/kit/configService";
import { AppConfig } from "./appConfig";

const ORIGINAL = "originalSystemBrightness";

const setting = (key: string) => ConfigService.getReaderConfig(key) || "";
// About this device only, so the other devices never hear of it.
const keepOriginal = (value: string) => ConfigService.setReaderConfig(ORIGINAL, value, false);
const isFixed = () => AppConfig.distributionChannel === "play-store";

export async function preserveOriginalBrightness(): Promise<void> {
  if (setting(ORIGINAL)) return;
  try {
    keepOriginal(String(Math.round((await getScreenBrightness()) * 100)));
  } catch (error) {
    console.error("Failed to get original brightness:", error);
  }
}

export async function restoreOriginalBrightness(): Promise<void> {
  const original = setting(ORIGINAL);
  if (isFixed() || !original) return;
  try {
    await setPercent(Number.parseInt(original, 10));
    keepOriginal("");
  } catch (error) {
    console.error("Failed to restore original brightness:", error);
  }
}

/** `auto`: whether the device looks after the brightness; else the setting says it. */
export async function applyReaderBrightness(auto = setting("isAutoBrightness") === "yes"): Promise<void> {
  if (isFixed()) return;
  if (auto) return restoreOriginalBrightness();
  const chosen = Number.parseInt(setting("systemBrightness") || setting("brightness"), 10);
  if (Number.isNaN(chosen)) return;
  try {
    await preserveOriginalBrightness();
    await setPercent(chosen);
  } catch (error) {
    console.error("Failed to set brightness:", error);
  }
}

async function setPercent(value: number): Promise<void> {
  if (Number.isNaN(value)) return;
  await setScreenBrightness(Math.min(1, Math.max(0, value / 100)));
}
