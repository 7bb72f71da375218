/**
 * Types the search for Chromium, which returns a path or throws.
 */
export function findChromium(): string;
