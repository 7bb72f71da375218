// The figures of the data management page.

import { setting } from "@/kit/settings/setting";

const MEGABYTE = 1_048_576;
export const GIGABYTE = 1_024 * MEGABYTE;

/** Of the cache's threshold, in gigabytes. */
export const thresholdRange = { minValue: 0.5, maxValue: 10, step: 0.5 };

export function storedThreshold(): number {
  const { minValue, maxValue, step } = thresholdRange;
  const stored = setting("autoCleanCacheSize");
  return stored >= minValue && stored <= maxValue ? Math.round(stored / step) * step : 1;
}

/** Empty for what has not been measured yet. */
export function sizeText(bytes: number | undefined): string {
  if (bytes === undefined) return "";
  return bytes >= GIGABYTE ? `${(bytes / GIGABYTE).toFixed(1)}GB` : `${Math.round(bytes / MEGABYTE)}MB`;
}
