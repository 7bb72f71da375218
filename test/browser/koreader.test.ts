// Syncs the position of a book that is also read on an e-ink device with KOReader.

import type { Page } from "playwright-core";
import { expect, it, onTestFinished } from "vitest";
import { makeEpub } from "../../engine/test/makeEpub";
import { startTestServer } from "../account/testServer";
import { makeBookFolder } from "../bookFolder";
import { startKOReaderServer } from "../servers/koreader";
import { openApp, sheetsGone } from "./app";
import { turned } from "./readerPage";
import { signInByEmail } from "./signIn";

// Each paragraph fills a page, and its first word identifies it.
const body = (letter: string) =>
  Array.from(
    { length: 9 },
    (_, at) => `<p style="break-before:column">${letter}${at + 1} ${"word ".repeat(30)}</p>`,
  ).join("");
/**
 * Each letter becomes a chapter file of its own, so b7 is the seventh paragraph of the second
 * file. The paths below count in the same way.
 */
const book = makeEpub({
  chapters: ["a", "b"].map((letter) => ({ name: `${letter}.xhtml`, body: body(letter) })),
});
const press = (page: Page, name: string) => page.getByRole("button", { name }).last().click();

it("opens at the other device's paragraph, and sends the current one back", async () => {
  const [server, koreader] = await Promise.all([startTestServer(), startKOReaderServer()]);
  // Vitest runs these hooks in reverse order, so the app registered below closes before the
  // servers it talks to stop.
  onTestFinished(async () => void (await Promise.all([server.stop(), koreader.stop()])));
  const { page, host, close } = await openApp({}, await makeBookFolder(book), server.url);
  onTestFinished(close);
  await signInByEmail(page, server);
  await page.goto(`${host.origin}/setting/thirdparty-service`);
  const toggle = page.getByRole("switch", { name: /KOReader/ });
  await toggle.click();
  const fields = { "server address": koreader.url, username: "ann", password: "secret" };
  for (const [name, value] of Object.entries(fields)) await page.getByPlaceholder(name).fill(value);
  await press(page, "Confirm");
  await sheetsGone(page);
  expect(await toggle.isChecked()).toBe(true);

  const read = async () => {
    await page.goto(host.origin);
    await press(page, "A small book");
    return turned(page);
  };
  const sync = async () => {
    await page.goto(host.origin);
    await press(page, "Sync data to the cloud");
    await page.getByText("Synchronization successful (KOReader)").waitFor();
  };
  expect(await read()).toBe("a1");
  await sync();
  // The first sync has stored the book under a key that the app chose. Reusing this key makes the
  // record below count for the same book.
  const [document = ""] = koreader.positions.keys();
  // The time is in whole seconds. Rounded down alone, it could fall into the same second as the
  // app's own upload; one second more makes the other device's position the newer one.
  const timestamp = Math.floor(Date.now() / 1_000) + 1;
  // DocFragment[2] is chapter b and p[7] its seventh paragraph, both counted from one, so the book
  // has to open at b7.
  koreader.positions.set(document, {
    progress: "/body/DocFragment[2]/body/p[7]/text().0",
    percentage: 0.8,
    device: "ink",
    timestamp,
  });
  await sync();
  expect(await read()).toBe("b7");
  // The record above lies slightly in the future. The page is turned only after that time has
  // passed, so that the app's position is now the newer one and gets sent.
  await expect.poll(() => Date.now() / 1_000).toBeGreaterThan(timestamp + 1);
  await page.keyboard.press("PageDown");
  expect(await turned(page, "b7")).toBe("b8");
  await sync();
  // Paragraph 8 stands for b8. The pattern leaves the end open, as the path may go on to a place
  // within the paragraph.
  expect(koreader.positions.get(document)?.progress).toMatch(/^\/body\/DocFragment\[2\]\/body\/p\[8\]/);
});
