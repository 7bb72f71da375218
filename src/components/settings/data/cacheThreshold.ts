// The setting for the size limit of the temporary cache, which is emptied when it gets larger.

import { setting } from "@/kit/settings/setting";

/** In gigabytes. */
export const thresholdRange = { minValue: 0.5, maxValue: 10, step: 0.5 };

export function storedThreshold(): number {
  const { minValue, maxValue, step } = thresholdRange;
  const stored = setting("autoCleanCacheSize");
  return stored >= minValue && stored <= maxValue ? Math.round(stored / step) * step : 1;
}
