// Asks users once for a rating, after they have read for some hours.

import { hasAction, isAvailableAsync, requestReview } from "expo-store-review";
import { ConfigService } from "@/kit/settings/configService";
import { dayTotals } from "@/kit/settings/readingTimeUtil";
import { isOn } from "@/kit/settings/setting";
import { AppConfig } from "@/services/appConfig";

/**
 * In seconds, as dayTotals is summed up: 18,000.
 */
const ENOUGH = 5 * 60 * 60;

export async function checkRateApp(): Promise<void> {
  if (AppConfig.distributionChannel !== "play-store") return;
  if (isOn("hasReviewApp") || secondsRead() < ENOUGH) return;
  // Nothing is stored if the store cannot ask now, so a later call tries again.
  if (!(await isAvailableAsync()) || !(await hasAction())) return;
  // Stored before the request, so that one that fails is not repeated.
  ConfigService.setReaderConfig("hasReviewApp", "yes");
  await requestReview();
}

/**
 * Gives 0 if no day has been recorded.
 */
function secondsRead(): number {
  return [...dayTotals(ConfigService).values()].reduce((sum, seconds) => sum + seconds, 0);
}
