// The device's battery. Some browsers do not tell about it.

export interface Battery {
  /** 0 to 1. */
  level: number;
  isCharging: boolean;
}

interface BatteryManager extends EventTarget {
  readonly level: number;
  readonly charging: boolean;
}

declare global {
  interface Navigator {
    getBattery?(): Promise<BatteryManager>;
  }
}

/** Tells the state now and after each change; returns the way to stop. */
export function watchBattery(tell: (battery: Battery) => void): () => void {
  const end = new AbortController();
  const watch = async () => {
    const battery = await navigator.getBattery?.();
    if (!battery || end.signal.aborted) return;
    const report = () => tell({ level: battery.level, isCharging: battery.charging });
    battery.addEventListener("levelchange", report, { signal: end.signal });
    battery.addEventListener("chargingchange", report, { signal: end.signal });
    report();
  };
  // Refused: then nobody knows.
  watch().catch(() => {});
  return () => end.abort();
}
