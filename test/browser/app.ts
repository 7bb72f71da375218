// Opens the built app in a browser, with a host and data folder of its own.

import type { Browser, BrowserContextOptions, Page } from "playwright-core";
import { launchChromium } from "../chromium";
import { endTestHost, startTestHost, type TestHost } from "../testHost";

export interface OpenedApp {
  page: Page;
  host: TestHost;
  browser: Browser;
  /** The errors that the app has logged, without messages of the browser itself. */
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
      // The test may have replaced the host.
      await endTestHost(app.host);
    },
  };
  return app;
}

/**
 * Waits until a sheet has closed completely. For some milliseconds longer, Back would still apply to the sheet, which
 * only tests are fast enough to notice.
 */
export async function sheetsGone(page: Page): Promise<void> {
  await page.getByRole("dialog").waitFor({ state: "detached" });
  await page.waitForFunction(() => !history.state?.backLevel);
}

export async function closeSheet(page: Page): Promise<void> {
  await page.keyboard.press("Escape");
  await sheetsGone(page);
}
