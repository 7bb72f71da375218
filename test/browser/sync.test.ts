// Syncs two apps with separate data folders through an account server and a drive: Apache, or a fake of a cloud drive
// with OAuth.

import type { Locator, Page } from "playwright-core";
import { expect, it, onTestFinished, vi } from "vitest";
import { makeEpub, numberedText } from "../../engine/test/makeEpub";
import { makePng } from "../../engine/test/makePng";
import { programOf } from "../../scripts/debianPackages.mjs";
import { startProvider } from "../account/provider";
import { startTestServer } from "../account/testServer";
import { startApache } from "../servers/apache";
import { TOKEN } from "../servers/clouds/cloud";
import { startGoogleDrive } from "../servers/clouds/googleDrive";
import { openApp, sheetsGone } from "./app";
import { bindDrive, fillDriveForm } from "./bindDrive";
import { dropFiles } from "./dropFiles";
import { firstWord, markedWords, selectWords, turned } from "./readerPage";
import { returnToApp, signInByEmail } from "./signIn";

const title = "A travelling book";
const book = makeEpub({
  title,
  chapters: [
    { name: "cover.xhtml", body: '<img src="cover.png" alt=""/>' },
    { name: "a.xhtml", title: "One", body: numberedText(12, "a") },
  ],
  files: { "cover.png": makePng(300, 400) },
});

const press = (page: Page, name: string | RegExp) => page.getByRole("button", { name }).last().click();
const said = (page: Page, text: string) => page.getByText(text).first().waitFor();

/** Records the vertical positions of an element from now on. */
function placesOf(card: Locator) {
  return card.evaluateHandle((element) => {
    const seen = new Set<number>();
    const look = () => {
      if (element.isConnected) seen.add(element.getBoundingClientRect().top);
      requestAnimationFrame(look);
    };
    look();
    return seen;
  });
}

it.skipIf(!programOf("apache"))(
  "opens a book on a second device at the same words, with its highlight",
  async () => {
    const [server, apache] = await Promise.all([startTestServer(), startApache()]);
    onTestFinished(async () => void (await Promise.all([server.stop(), apache.stop()])));
    const startDevice = async () => {
      const app = await openApp({}, undefined, server.url);
      onTestFinished(app.close);
      return app;
    };

    // Data from before the sign-in is uploaded as soon as a drive is bound.
    const { page: first } = await startDevice();
    await said(first, "Empty book list");
    await dropFiles(first, { "one.epub": book });
    await first.getByRole("button", { name: title }).last().waitFor();
    await signInByEmail(first, server);
    await press(first, /^WebDAV/);
    await fillDriveForm(first, "webdav", apache.refusedRecord);
    await press(first, "Confirm");
    await said(first, "does not accept the login");
    await fillDriveForm(first, "webdav", apache.record);
    await press(first, "Confirm");
    await said(first, "Synchronization successful");

    await press(first, title);
    await first.getByText(/%\s+\d+\/\d+$/).waitFor();
    // The first page is the cover.
    await first.keyboard.press("PageDown");
    await expect.poll(() => firstWord(first)).toMatch(/^(One|a0)$/);
    const start = await turned(first);
    await first.keyboard.press("PageDown");
    const word = await turned(first, start);
    const marked = `a${Number(word.slice(1)) + 5}`;
    await selectWords(first, marked);
    await press(first, "Highlight");
    await press(first, /^Highlight background/);
    await expect.poll(() => markedWords(first)).toEqual([marked]);

    // Closing the book starts a sync. This time the drive is full: the app shows this, and the next sync uploads what
    // is missing.
    apache.faults.fault = ({ method }) => (method === "PUT" ? "full" : undefined);
    // Directly after the selection menu has closed, Escape would still apply to the menu.
    for (let tries = 0; tries < 10 && first.url().includes("/reader"); tries++) {
      await first.waitForTimeout(1_000);
      await first.keyboard.press("Escape");
    }
    await said(first, "no space left");
    apache.faults.fault = () => undefined;
    const places = await placesOf(first.getByRole("button", { name: title }).last());
    await press(first, "Sync data to the cloud");
    await said(first, "Synchronization successful");
    // The sync did not move the books in the list.
    expect(await places.evaluate((seen) => seen.size)).toBe(1);

    server.pass(120);
    const { page: second, errors } = await startDevice();
    await signInByEmail(second, server);
    await bindDrive(second, "webdav", apache.record);
    const cover = second.getByRole("button", { name: title }).last().locator("img");
    await expect.poll(() => cover.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBe(300);
    await press(second, title);
    expect(await turned(second)).toBe(word);
    await expect.poll(() => markedWords(second)).toEqual([marked]);
    expect(errors).toEqual([]);
  },
);

it("binds a drive on its sign-in page, and a book reaches a second device over it", async () => {
  const [provider, cloud] = await Promise.all([startProvider(), startGoogleDrive()]);
  const server = await startTestServer({ providers: { google: provider.registration } });
  provider.server.service.on("beforeResponse", ({ body }) => Object.assign(body, { access_token: TOKEN }));
  // The hosts run in this process, so their requests can be rerouted.
  const { fetch } = globalThis;
  vi.stubGlobal("fetch", (url: URL | string, init?: RequestInit) => fetch(cloud.reroute(String(url)), init));
  onTestFinished(async () => {
    vi.unstubAllGlobals();
    await Promise.all([server.stop(), provider.stop(), cloud.stop()]);
  });
  const startDevice = async () => {
    const app = await openApp({}, undefined, server.url);
    onTestFinished(app.close);
    await signInByEmail(app.page, server);
    await press(app.page, /^Google Drive/);
    await returnToApp(app.page);
    await said(app.page, "Binding successful");
    // After its first sync, each device offers Veldo Sync.
    await app.page.getByRole("dialog").getByRole("button", { name: "Cancel" }).click();
    await sheetsGone(app.page);
    await app.page.getByText("Synchronization successful").waitFor({ state: "detached" });
    return app;
  };

  const { page: first } = await startDevice();
  await dropFiles(first, { "one.epub": book });
  await first.getByRole("button", { name: title }).last().waitFor();
  await said(first, "Synchronization successful");

  server.pass(120);
  const { page: second, errors } = await startDevice();
  const cover = second.getByRole("button", { name: title }).last().locator("img");
  await expect.poll(() => cover.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBe(300);

  // Changing the title does not change the order, but the list must still update.
  const newTitle = "A book that has arrived";
  await first.getByRole("button", { name: title }).last().click({ button: "right" });
  await press(first, "Edit book");
  await first.getByRole("textbox", { name: "Please enter book name" }).fill(newTitle);
  await press(first, "Confirm");
  await said(first, "Saved successfully");
  await first.keyboard.press("Escape");
  await press(first, "Sync data to the cloud");
  await said(first, "Synchronization successful");
  await press(second, "Sync data to the cloud");
  await said(second, "Synchronization successful");
  await press(second, newTitle);
  await second.getByText(/%\s+\d+\/\d+$/).waitFor();
  expect(errors).toEqual([]);
});
