// Applies the reader's brightness while a book is open, and restores the original brightness afterwards. The original
// value is kept in the setting `originalSystemBrightness` (in per cent) until it is restored, so that it survives a
// crash.

import {
  getScreenBrightness,
  restoreScreenBrightness,
  setScreenBrightness,
} from "@/device/screen/screenBrightness";
import { ConfigService } from "@/kit/settings/configService";
import { isOn, setting } from "@/kit/settings/setting";
import { createQueue } from "@/kit/util/serialQueue";
import { AppConfig } from "../appConfig";

const ORIGINAL = "originalSystemBrightness";

// Not journaled, because the value concerns only this device and must not be synced.
const keepOriginal = (value: string) => ConfigService.setReaderConfig(ORIGINAL, value, false);
const isFixed = () => AppConfig.distributionChannel === "play-store";

/**
 * Queues the changes: one reader may open while another closes, and each step has to see the result of the previous
 * one.
 */
const inTurn = createQueue();

/** @public */
export const preserveOriginalBrightness = () => inTurn(preserve);
export const restoreOriginalBrightness = () => inTurn(restore);
/** `auto` is whether the system controls the brightness; it defaults to the user's setting. */
export const applyReaderBrightness = (auto?: boolean) => inTurn(() => apply(auto));

async function preserve(): Promise<void> {
  if (setting(ORIGINAL)) return;
  try {
    keepOriginal(String(Math.round((await getScreenBrightness()) * 100)));
  } catch (error) {
    console.error("Failed to get original brightness:", error);
  }
}

async function restore(): Promise<void> {
  const original = setting(ORIGINAL);
  if (isFixed() || !original) return;
  try {
    await setPercent(Number.parseInt(original, 10), restoreScreenBrightness);
    keepOriginal("");
  } catch (error) {
    console.error("Failed to restore original brightness:", error);
  }
}

async function apply(auto = isOn("isAutoBrightness")): Promise<void> {
  if (isFixed()) return;
  if (auto) return restore();
  const chosen = Number.parseInt(
    setting("systemBrightness") || ConfigService.getReaderConfig("brightness") || "",
    10,
  );
  if (Number.isNaN(chosen)) return;
  try {
    await preserve();
    await setPercent(chosen);
  } catch (error) {
    console.error("Failed to set brightness:", error);
  }
}

async function setPercent(value: number, set = setScreenBrightness): Promise<void> {
  if (Number.isNaN(value)) return;
  await set(Math.min(1, Math.max(0, value / 100)));
}
