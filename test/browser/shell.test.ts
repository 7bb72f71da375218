// Tests the app's frame: tabs, going back, settings, and the limit to a single window.

import type { Page } from "playwright-core";
import { afterEach, expect, it } from "vitest";
import { DataStore } from "../../host/dataStore";
import { copyOfData, startTestHost, temporaryFolder } from "../testHost";
import { type OpenedApp, openApp, sheetsGone } from "./app";

/**
 * Checks what surrounds the screens: the tab bar, the history, the hold of one window on the
 * library, and what survives a sudden end. Page and host can fail separately, so one test crashes
 * the page and keeps the host, and another stops the host under an open page and starts a new one
 * on a copy of the data. Clicks move within the running app, while `goto` with a URL loads it
 * afresh, and several tests rely on this difference. Each test stores its app in `app` for the
 * hook.
 */
let app: OpenedApp;
afterEach(() => app.close());

const tab = (page: Page, name: string) => page.getByRole("tab", { name });
const tabNames = (page: Page) => page.getByRole("tab").allInnerTexts();
const pathOf = (page: Page) => new URL(page.url()).pathname;

it("shows the tabs in the user's order, and starts with the first one", async () => {
  app = await openApp();
  const { page } = app;
  await tab(page, "Home").waitFor();
  expect(await tabNames(page)).toEqual(["Home", "Shelf", "Note", "Settings"]);

  await tab(page, "Settings").click();
  await page.getByText("General settings").click();
  await page.getByText("Customize tab layout").click();
  const handle = page.getByRole("button", { name: "Move Settings" });
  // Settings starts as the fourth tab, and each key press moves it one place: three presses make
  // it the first. Note is then switched off, which leaves three tabs.
  for (let step = 0; step < 3; step++) await handle.press("ArrowUp");
  await page.getByRole("switch", { name: "Note" }).click();
  await page.getByRole("button", { name: "Confirm" }).click();
  await page.waitForURL("**/setting");
  expect(await tabNames(page)).toEqual(["Settings", "Home", "Shelf"]);

  // A hidden tab has no button, but its URL still works.
  await page.goto(`${app.host.origin}/note`);
  await page.getByRole("heading", { name: "Note" }).waitFor();
  await page.goto(app.host.origin);
  // The bare origin leads to the first tab, which is Settings after the change.
  await page.waitForURL("**/setting");
  expect(app.errors).toEqual([]);
});

it("keeps a setting that was changed right before the page was killed", async () => {
  app = await openApp();
  const { page, host } = app;
  await page.goto(`${host.origin}/setting/appearance`);
  await page.getByRole("button", { name: /^Night mode/ }).click();
  await page.getByRole("dialog", { name: "Night mode" }).getByRole("button", { name: "Night mode" }).click();
  // The row shows its title and then its value, which have the same words here. Once the new value
  // is shown, the crash follows without giving the page more time to save.
  await page.getByRole("button", { name: "Night mode: Night mode" }).waitFor();
  // Crashes the page's process without any event in the page.
  await page.goto("chrome://crash").catch(() => {});

  // The crashed page cannot be used any more. A new one in the same context shares its cookies and
  // storage, as a reopened tab would.
  const next = await page.context().newPage();
  await next.goto(`${host.origin}/setting/appearance`);
  await next.getByRole("button", { name: "Night mode: Night mode" }).waitFor();
  const title = next.getByRole("heading", { name: "Appearance" });
  // White text shows that the mode is really applied, and not just listed as chosen.
  expect(await title.evaluate((element) => getComputedStyle(element).color)).toBe("rgb(255, 255, 255)");
});

it("keeps what was saved when the host ends, and in sight what was not", async () => {
  app = await openApp();
  const { page, host } = app;
  await page.goto(`${host.origin}/setting/general`);
  const option = page.getByRole("switch").first();
  await option.click();
  // Reads the state after the click, so the test does not depend on how the first switch is set by
  // default.
  const isOn = await option.isChecked();
  await page.goto(`${host.origin}/shelf`);
  await page.getByRole("button", { name: "Create shelf" }).click();
  const form = page.getByRole("dialog", { name: "Create shelf" });
  await form.getByRole("textbox").fill("half a thought");
  // Taken while the host still runs, so the copy holds what was saved by then. The text in the
  // form was never submitted, and has to survive in the page itself.
  const dataFolder = copyOfData(host);
  await host.stop();
  await page.getByRole("heading", { name: "Veldo Reader has been stopped" }).waitFor();
  // The mouse reaches the text, so nothing lies over it.
  await form.getByRole("textbox").click({ clickCount: 3 });
  // Three clicks select the whole line, so the selection equals what was typed.
  expect(await page.evaluate(() => String(getSelection()))).toBe("half a thought");

  // `host` still means the stopped one, so all addresses from here on are taken from `app.host`.
  app.host = await startTestHost(dataFolder);
  await page.goto(app.host.entrance);
  await page.goto(`${app.host.origin}/setting/general`);
  // `option` is a locator, which searches again at each use, and so finds the switch on the new
  // host's page too.
  await option.waitFor();
  expect(await option.isChecked()).toBe(isOn);
});

it("allows only one window at a time, and lets another one take over", async () => {
  app = await openApp();
  const { page: first, host } = app;
  await tab(first, "Home").waitFor();
  const second = await first.context().newPage();
  await second.goto(host.origin);
  await second.getByRole("heading", { name: "The library is open in another window" }).waitFor();
  // The message replaces the app and does not merely cover it: no tab exists in the waiting
  // window.
  expect(await tab(second, "Home").count()).toBe(0);

  await second.getByRole("button", { name: "Use it here" }).click();
  await tab(second, "Home").waitFor();
  // The first window is neither touched nor reloaded, so it has to learn by itself that it was
  // replaced.
  await first.getByRole("heading", { name: "The library is open in another window" }).waitFor();
  expect(await tab(first, "Home").count()).toBe(0);
});

it("goes back from a sheet to its screen, and from there to the previous screen", async () => {
  app = await openApp();
  const { page, host } = app;
  await tab(page, "Settings").click();
  await page.getByText("General settings").click();
  const language = page.getByRole("button", { name: /^Language/ });
  const sheet = page.getByRole("dialog", { name: "Language" });

  await language.click();
  await sheet.waitFor();
  await page.goBack();
  await sheet.waitFor({ state: "detached" });
  expect(pathOf(page)).toBe("/setting/general");

  await language.click();
  await sheet.waitFor();
  await page.keyboard.press("Escape");
  // A sheet that closes goes back in the history. Unless this has ended, it could mix with the
  // `goBack` below and leave one screen too many.
  await sheetsGone(page);
  expect(pathOf(page)).toBe("/setting/general");

  // Two steps lead back to the home tab although a sheet was opened twice on the way, so neither
  // opening has left an entry behind.
  await page.goBack();
  await page.waitForURL("**/setting");
  await page.goBack();
  await page.waitForURL(`${host.origin}/`);

  // A screen that was opened by its URL leads back to the tabs.
  await page.goto(`${host.origin}/setting/general`);
  await page.getByRole("button", { name: "Back" }).click();
  await tab(page, "Home").waitFor();
});

it("can be used by keyboard alone, and skips controls of hidden tabs", async () => {
  app = await openApp();
  const { page } = app;
  await tab(page, "Home").waitFor();
  const walkTo = async (name: string) => {
    const passed: string[] = [];
    // The limit of 40 stops the walk if the name never gets the focus. Enter is pressed even then,
    // but the wait for the URL that follows would fail.
    while (passed.at(-1) !== name && passed.length < 40) {
      await page.keyboard.press("Tab");
      const stop = () => document.activeElement?.ariaLabel || document.activeElement?.textContent || "";
      passed.push(await page.evaluate(stop));
    }
    await page.keyboard.press("Enter");
    return passed;
  };
  await walkTo("Settings");
  await page.waitForURL("**/setting");
  // "Add" belongs to the home tab. The walk would pass it if the controls of a tab out of sight
  // could still get the focus.
  expect(await walkTo("General settings")).not.toContain("Add");
  await page.waitForURL("**/setting/general");
});

it.each(["/reader", "/nothing/there"])(
  "redirects from %s to the home tab if there is nothing to show",
  async (path) => {
    app = await openApp();
    await app.page.goto(app.host.origin + path);
    await app.page.waitForURL(`${app.host.origin}/`);
    await tab(app.page, "Home").waitFor();
    // A second tab bar would mean that the redirect had put another frame on top of the first.
    expect(await app.page.getByRole("tablist").count()).toBe(1);
  },
);

it("shows the rest of a screen when another device has sent something that cannot be drawn", async () => {
  const folder = temporaryFolder();
  const store = DataStore.open(folder);
  // Valid JSON, but the background under "1" is an empty object with nothing to draw. The failure
  // has to stay within that entry, so the second image still appears.
  store.apply({ kind: "text", name: "customBackgrounds", text: '{"1":{}}' });
  // Closed before the folder is copied, so that no open store is still working on the files.
  store.close();
  app = await openApp({}, copyOfData({ dataFolder: folder }));
  await app.page.goto(`${app.host.origin}/custom-bg`);
  await app.page.getByText("This can't be shown").waitFor();
  await app.page.getByRole("button", { name: "Background image 2" }).waitFor();
});
