// Starts the browser for tests and benchmarks.

import { type Browser, chromium } from "playwright-core";
import { findChromium } from "../scripts/findChromium.mjs";

/**
 * Playwright-core brings no browser of its own, so this uses an installed one and fails with a
 * hint if there is none.
 */
export async function launchChromium(): Promise<Browser> {
  const executablePath = findChromium();
  if (!executablePath) throw new Error("No Chromium or Chrome was found; name one in the setting CHROMIUM.");
  return chromium.launch({
    executablePath,
    args: ["--disable-background-networking", "--disable-component-update"],
  });
}
