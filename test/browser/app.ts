// Opens the built app in a browser, on a host with a data folder of its own.

import type { Browser, BrowserContextOptions, Page } from "playwright-core";
import { launchChromium } from "../chromium";
import { endTestHost, startTestHost, type TestHost } from "../testHost";

export interface OpenedApp {
  page: Page;
  host: TestHost;
  browser: Browser;
  /** What the app wrote as errors, without the browser's own noise. */
  errors: string[];
  close: () => Promise<void>;
}

export async function openApp(
  options: BrowserContextOptions = {},
  dataFolder?: string,
  accountServer?: string,
): Promise<OpenedApp> {
  const host = await startTestHost(dataFolder, undefined, 0, accountServer);
  const browser = await launchChromium();
  const context = await browser.newContext({ viewport: { width: 400, height: 800 }, ...options });
  context.setDefaultTimeout(60_000);
  const page = await context.newPage();
  const errors: string[] = [];
  page.on("pageerror", (error) => errors.push(error.message));
  page.on("console", (message) => {
    const isNoise = message.text().startsWith("Failed to load resource");
    if (message.type() === "error" && !isNoise) errors.push(message.text());
  });
  await page.goto(host.entrance);
  const app: OpenedApp = {
    page,
    host,
    browser,
    errors,
    close: async () => {
      await browser.close();
      // A test may have put another one in its place.
      await endTestHost(app.host);
    },
  };
  return app;
}

/** For some milliseconds after a sheet has closed, Back is still the sheet's. No hand is that quick, but a test is. */
export async function sheetsGone(page: Page): Promise<void> {
  await page.getByRole("dialog").waitFor({ state: "detached" });
  await page.waitForFunction(() => !history.state?.backLevel);
}

export async function closeSheet(page: Page): Promise<void> {
  await page.keyboard.press("Escape");
  await sheetsGone(page);
}
