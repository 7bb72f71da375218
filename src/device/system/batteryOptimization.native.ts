// Android puts an app in the background to sleep unless it is exempt. iOS lets one that plays sound go on.

import { applicationId } from "expo-application";
import { isBatteryOptimizationEnabledAsync } from "expo-battery";
import { ActivityAction, startActivityAsync } from "expo-intent-launcher";
import { Platform } from "react-native";

export const isIgnoringBatteryOptimizations = async (): Promise<boolean> =>
  Platform.OS !== "android" || !(await isBatteryOptimizationEnabledAsync());

export async function requestIgnoreBatteryOptimizations(): Promise<void> {
  if (Platform.OS !== "android") return;
  await startActivityAsync(ActivityAction.REQUEST_IGNORE_BATTERY_OPTIMIZATIONS, {
    data: `package:${applicationId}`,
  });
}
