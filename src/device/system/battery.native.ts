// The phone's battery.

import {
  addBatteryLevelListener,
  addBatteryStateListener,
  BatteryState,
  getPowerStateAsync,
  type PowerState,
} from "expo-battery";
import type { Battery } from "./battery";

/** Tells the state now and after each change; returns the way to stop. */
export function watchBattery(tell: (battery: Battery) => void): () => void {
  let isWanted = true;
  const report = ({ batteryLevel, batteryState }: PowerState) => {
    const isCharging = batteryState === BatteryState.CHARGING || batteryState === BatteryState.FULL;
    // A simulator has no battery.
    if (isWanted && batteryLevel >= 0) tell({ level: batteryLevel, isCharging });
  };
  const look = () => getPowerStateAsync().then(report, () => {});
  const subscriptions = [addBatteryLevelListener(look), addBatteryStateListener(look)];
  void look();
  return () => {
    isWanted = false;
    for (const { remove } of subscriptions) remove();
  };
}
