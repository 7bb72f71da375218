import { afterEach, expect, it } from "vitest";
import { type OpenedApp, openApp } from "./app";

let app: OpenedApp;
afterEach(() => app.close());

it("shows the app without an error", async () => {
  app = await openApp();
  await app.page.getByRole("tab", { name: "Home" }).waitFor();
  expect(app.errors).toEqual([]);
});
