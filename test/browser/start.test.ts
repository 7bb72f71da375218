/*
 * Drives a real browser against a newly opened app in each test, and checks the start with and
 * without the secret.
 */
import { afterEach, expect, it } from "vitest";
import { type OpenedApp, openApp } from "./app";

let app: OpenedApp;
afterEach(() => app.close());

it("shows the app without an error", async () => {
  app = await openApp();
  await app.page.getByRole("tab", { name: "Home" }).waitFor();
  expect(app.errors).toEqual([]);
  expect(app.page.url()).not.toContain(app.host.secret);
});

it("explains to a window without the secret how to open the app, and accepts the complete URL", async () => {
  app = await openApp();
  // A page made by the browser itself gets a context of its own, so it shares no storage with the
  // closed one.
  await app.page.close();
  const page = await app.browser.newPage();
  await page.goto(app.host.origin);
  await page.getByText("This window has no access").waitFor();
  await page.goto(app.host.entrance);
  await page.getByRole("tab", { name: "Home" }).waitFor();
});
