// Tests that settings apply immediately and are kept.

import type { Page } from "playwright-core";
import { afterEach, expect, it } from "vitest";
import { copyOfData } from "../testHost";
import { type OpenedApp, openApp, sheetsGone } from "./app";

/**
 * Changes settings through the app's screens and checks the result both in the running app and in
 * one started later from a copy of its data. `open` records the apps it starts in `opened`, and
 * the hook empties that list after each test, so a test may run two apps side by side. `choose`
 * returns once the sheet is gone, so that the next step does not meet a closing sheet.
 */
const opened: OpenedApp[] = [];
async function open(dataFolder?: string): Promise<OpenedApp> {
  const app = await openApp({ locale: "en-US" }, dataFolder);
  opened.push(app);
  return app;
}
afterEach(async () => {
  // `splice(0)` empties the list as it hands over the apps, so the next test does not close them a
  // second time.
  for (const app of opened.splice(0)) await app.close();
});

const tabNames = (page: Page) => page.getByRole("tab").allInnerTexts();

async function choose(page: Page, row: string, choice: string): Promise<void> {
  // The button's name goes on with the present value, as in "Lock screen orientation: Portrait".
  // Matching up to the colon works whatever is set.
  await page.getByRole("button", { name: `${row}:` }).click();
  await page.getByRole("dialog", { name: row }).getByRole("button", { name: choice }).click();
  await sheetsGone(page);
}

it("applies a new theme, tab order and language at once, and keeps them if the app is killed right after", async () => {
  const { page, host, errors } = await open();
  await page.getByRole("tab", { name: "Settings" }).click();
  await page.getByText("Appearance").click();
  await choose(page, "App theme", "Light green");
  await page.goBack();

  await page.getByText("General settings").click();
  await page.getByText("Customize tab layout").click();
  const green = "rgb(0, 175, 128)";
  const confirm = page.getByRole("button", { name: "Confirm" });
  const colorOf = (element: Element) => getComputedStyle(element).color;
  expect(await confirm.locator("div").evaluate(colorOf)).toBe(green);
  // Seventy pixels upwards carry Note over one neighbour, from after Shelf to before it, which
  // gives the order in `tabs`.
  await drag(page, "Move Note", -70);
  await confirm.click();

  await choose(page, "Language", "German");
  await page.getByRole("heading", { name: "Allgemeine Einstellungen" }).waitFor();
  // Copied while the app still runs, so the copy lacks whatever an orderly close might write
  // later.
  const left = copyOfData(host);
  await page.goBack();
  const tabs = ["Startseite", "Notiz", "Bücherregal", "Einstellungen"];
  await expect.poll(() => tabNames(page)).toEqual(tabs);
  expect(errors).toEqual([]);

  const later = await open(left);
  await later.page.getByRole("tab", { name: "Einstellungen" }).waitFor();
  expect(await tabNames(later.page)).toEqual(tabs);
  await later.page.goto(`${later.host.origin}/tab-layout`);
  const confirmLater = later.page.getByRole("button", { name: "Bestätigen" }).locator("div");
  expect(await confirmLater.evaluate(colorOf)).toBe(green);
});

it("toggles a switch and opens a list once, by a press anywhere on the row or by a key", async () => {
  const { page, host } = await open();
  await page.goto(`${host.origin}/setting/general`);
  const option = page.getByRole("switch", { name: "Enable E-Ink mode" });
  await option.waitFor();
  const { width, height } = (await option.boundingBox()) ?? { width: 0, height: 0 };
  const presses = [
    () => option.click({ position: { x: 20, y: 20 } }),
    () => option.click({ position: { x: width - 20, y: 27 } }),
    () => option.click({ position: { x: width / 2, y: height - 15 } }),
    () => option.press("Space"),
    () => option.press("Enter"),
  ];
  for (const [done, press] of presses.entries()) {
    await press();
    // The switch starts off, so it is on after presses 0, 2 and 4, and off after 1 and 3. A press
    // that counted twice would leave the state as it was and fail here.
    expect(await option.isChecked()).toBe(done % 2 === 0);
  }
  await page.getByText("Lock screen orientation").click();
  await page.getByRole("dialog").getByRole("button", { name: "Portrait" }).click();
  await page.getByRole("button", { name: "Lock screen orientation: Portrait" }).waitFor();
});

async function drag(page: Page, handle: string, distance: number): Promise<void> {
  const box = await page.getByRole("button", { name: handle }).boundingBox();
  if (!box) throw new Error(`There is no ${handle}`);
  const [x, y] = [box.x + box.width / 2, box.y + box.height / 2];
  await page.mouse.move(x, y);
  await page.mouse.down();
  // A distance of -70 becomes ten moves of 7 pixels each, so the page sees a gradual drag and not
  // a single jump.
  await page.mouse.move(x, y + distance, { steps: 10 });
  await page.mouse.up();
}
