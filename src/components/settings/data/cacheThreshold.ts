// The size above which the temporary cache is emptied, as the data management page offers it.

import { setting } from "@/kit/settings/setting";

/** In gigabytes. */
export const thresholdRange = { minValue: 0.5, maxValue: 10, step: 0.5 };

export function storedThreshold(): number {
  const { minValue, maxValue, step } = thresholdRange;
  const stored = setting("autoCleanCacheSize");
  return stored >= minValue && stored <= maxValue ? Math.round(stored / step) * step : 1;
}
