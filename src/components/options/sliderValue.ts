// Converts slider values: position to number, number to label and to the stored text.

export interface Range {
  minValue: number;
  maxValue: number;
  step: number;
  /** Takes the place of `step` below zero. */
  stepBelowZero?: number;
}

/** Converts a position on the track, from 0 to 1, to the nearest step. */
export function valueAt(fraction: number, range: Range): number {
  const { minValue, maxValue, step, stepBelowZero } = range;
  const distance = fraction * (maxValue - minValue);
  const size = minValue + distance < 0 ? (stepBelowZero ?? step) : step;
  return normalise(minValue + Math.round(distance / size) * size, range);
}

/** The next lower or higher value. */
export function neighbourOf(value: number, direction: -1 | 1, range: Range): number {
  const { step, stepBelowZero = step } = range;
  const isBelowZero = direction < 0 ? value <= 0 : value < 0;
  return normalise(value + direction * (isBelowZero ? stepBelowZero : step), range);
}

/** Limits a value to the range and removes floating-point errors such as 1.2000000000000002. */
export function normalise(value: number, { minValue, maxValue, step }: Range): number {
  const held = Math.min(Math.max(value, minValue), maxValue);
  return step < 1 ? Math.round(held * 10) / 10 : held;
}

export function shownValue(value: number, step: number): string {
  return value.toFixed(step < 1 ? 1 : 0);
}

/** The gap between facing pages is split in two halves, so it must be even. */
export function storedValue(mode: string, value: number): string {
  return String(mode === "pageGap" && value % 2 !== 0 ? value - 1 : value);
}
