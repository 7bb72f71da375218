// While a book is open the screen has the brightness that the reader chose; afterwards it gets its own one back. The
// setting `originalSystemBrightness` holds that, in per cent, from the first change until the screen is restored.

import { getScreenBrightness, setScreenBrightness } from "@/device/screen/screenBrightness";
import { ConfigService } from "@/kit/settings/configService";
import { isOn, setting } from "@/kit/settings/setting";
import { turns } from "@/kit/util/inTurn";
import { AppConfig } from "../appConfig";

const ORIGINAL = "originalSystemBrightness";

// About this device only, so the other devices never hear of it.
const keepOriginal = (value: string) => ConfigService.setReaderConfig(ORIGINAL, value, false);
const isFixed = () => AppConfig.distributionChannel === "play-store";

/** One reader may open while another one closes: each step finds the screen as the one before has left it. */
const inTurn = turns();

/** @public */
export const preserveOriginalBrightness = () => inTurn(preserve);
export const restoreOriginalBrightness = () => inTurn(restore);
/** `auto`: whether the device looks after the brightness; else the setting says it. */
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
    await setPercent(Number.parseInt(original, 10));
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

async function setPercent(value: number): Promise<void> {
  if (Number.isNaN(value)) return;
  await setScreenBrightness(Math.min(1, Math.max(0, value / 100)));
}
