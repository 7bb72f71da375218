// The numbers of a slider: within its range, on its steps, and as they are shown and stored.

export interface Range {
  minValue: number;
  maxValue: number;
  step: number;
}

/** The nearest value that the slider can have; steps count from its lower end. */
export function valueAt(fraction: number, { minValue, maxValue, step }: Range): number {
  const steps = Math.round((fraction * (maxValue - minValue)) / step);
  return normalise(minValue + steps * step, { minValue, maxValue, step });
}

/** Within the range, and free of the digits that adding tenths leaves behind. */
export function normalise(value: number, { minValue, maxValue, step }: Range): number {
  const held = Math.min(Math.max(value, minValue), maxValue);
  return step < 1 ? Math.round(held * 10) / 10 : held;
}

export function shownValue(value: number, step: number): string {
  return value.toFixed(step < 1 ? 1 : 0);
}

/** Pages lie in pairs, so the gap between them is even. */
export function storedValue(mode: string, value: number): string {
  return String(mode === "pageGap" && value % 2 !== 0 ? value - 1 : value);
}
