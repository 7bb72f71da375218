// With AI turned off and no service configured, a book's text never leaves the device, whether the user is signed in or
// not.

import { afterAll, expect, it, onTestFinished, vi } from "vitest";
import { makeEpub, numberedText } from "../../engine/test/makeEpub";
import { programOf } from "../../scripts/debianPackages.mjs";
import { eventOf, startLanguageModel } from "../account/languageModel";
import { startTestServer } from "../account/testServer";
import { makeBookFolder } from "../bookFolder";
import { closeSheet, openApp, sheetsGone } from "./app";
import { dropFiles } from "./dropFiles";
import { firstWord, markedWords, selectWords, turned } from "./readerPage";
import { signInByEmail } from "./signIn";

/**
 * Gives each chapter words of its own: for "quill" the first has quilla0 and so on, the second
 * quillb0 and so on. A word found in a request thus tells the book and the chapter.
 */
const novel = (word: string) =>
  makeEpub({
    chapters: ["One", "Two"].map((title, at) => ({
      name: `${title}.xhtml`,
      title,
      body: numberedText(2, `${word}${"ab"[at]}`),
    })),
  });
/**
 * Needs a chapter letter and a number after the word, so "quilla12" counts as text of the book,
 * but the file name "vesper.epub" does not.
 */
const bookWords = /(quill|vesper)[ab]\d+/;

const model = await startLanguageModel();
// Answers any request with the same short stream, so the words "a feather" on the page show that a
// request has reached the model.
model.respond = (response) => response.end(`${eventOf("a feather")}data: [DONE]\n\n`);
afterAll(model.stop);

it("sends none of a book's text while it is imported, read, searched, highlighted and read aloud", {
  timeout: 300_000,
}, async () => {
  /** Everything that leaves the device: the host runs in this process, and uses `fetch` for external requests. */
  const sent: string[] = [];
  // The real function is kept before it is replaced; the replacement would otherwise call itself
  // without end.
  const { fetch } = globalThis;
  vi.stubGlobal("fetch", (url: URL | string, init: RequestInit = {}) => {
    // Bytes are turned into text first. Put into a string directly, they would become a row of
    // numbers in which no word could be found.
    const body = init.body instanceof Uint8Array ? Buffer.from(init.body).toString() : init.body;
    // Address, headers and body are joined and decoded, so a word is found wherever it is carried.
    sent.push(decodeURIComponent(`${url} ${JSON.stringify([...new Headers(init.headers)])} ${body}`));
    return fetch(url, init);
  });
  onTestFinished(() => void vi.unstubAllGlobals());
  const leaked = () => sent.filter((request) => bookWords.test(request));

  const server = await startTestServer({ languageModel: model.settings });
  // Analyzing titles is left on, so that the test shows that turning AI off overrules it.
  const settings = { isDisableAI: "yes", isAIAnalyzeTitle: "yes", speechSpeed: "3.0" };
  const app = await openApp({}, await makeBookFolder(novel("quill"), settings), server.url);
  const { page, host } = app;
  onTestFinished(async () => {
    // The app is closed before the server it is connected to.
    await app.close();
    await server.stop();
  });
  let spoken = 0;
  page.on("request", (request) => {
    const { origin, pathname, hostname } = new URL(request.url());
    if (pathname === "/api/speech/synthesize") spoken++;
    // `fetch` is also used for local files and servers.
    const isOutside = !["localhost", "127.0.0.1"].includes(hostname) && request.url().startsWith("http");
    // Requests that the page makes to the outside, or through the host's upload route, count as
    // leaks whatever they contain: the prefix "quilla0" makes them match bookWords.
    if (isOutside || (origin === host.origin && pathname.startsWith("/api/http/upload"))) {
      sent.push(`quilla0 ${request.url()}`);
    }
  });
  const press = (name: string | RegExp) => page.getByRole("button", { name, exact: true }).last().click();
  const openMenu = async (name: string) => {
    await page.mouse.click(200, 10);
    await press(name);
  };
  // A read that fails while the page is changing gives null, which doesn't match, so the poll goes
  // on.
  const poll = <Value>(read: () => Promise<Value>) =>
    expect.poll(() => read().catch(() => null), { timeout: 50_000 });

  await signInByEmail(page, server);
  await page.goto(host.origin);
  await page.getByText("Total 1 books").waitFor({ state: "attached" });
  await dropFiles(page, { "vesper.epub": novel("vesper") });
  await page.getByText("Total 2 books").waitFor({ state: "attached" });

  await page.getByRole("button", { name: "A small book" }).last().click();
  await turned(page);
  await page.keyboard.press("ArrowRight");
  const word = await turned(page, "quilla0");
  // Takes a word five further on than the page's first one: "quilla40" becomes "quilla45". The
  // selection then lies within the page.
  const noted = word.replace(/\d+$/, (number) => String(Number(number) + 5));
  await selectWords(page, noted);
  await press("Note");
  await page.getByPlaceholder("Enter your thoughts").fill("Look this up");
  await press("Confirm");
  await poll(() => markedWords(page)).toEqual([noted]);
  await sheetsGone(page);

  await openMenu("Search");
  // The search words are themselves from the book, so a search that was sent anywhere would be
  // found too.
  await page.getByPlaceholder("Search in book").fill("quillb0 quillb1");
  await page.keyboard.press("Enter");
  await press(/^quillb0 quillb1/);
  await poll(() => firstWord(page)).toBe("quillb0");
  await page.keyboard.press("Escape");
  await press("Back to where you were");
  await sheetsGone(page);

  // Reading aloud is tested just where the program is installed; the other steps don't depend on
  // it.
  if (programOf("espeak")) {
    await openMenu("Text to speech");
    await press("Play");
    await page.getByText("Please select a voice first").waitFor();
    // Choosing a voice returns to the book and starts reading aloud.
    await press("eSpeak English (America)");
    await poll(async () => spoken).toBeGreaterThan(0);
    await closeSheet(page);
  }

  await page.goto(`${host.origin}/reader`);
  const shown = await turned(page);
  const choose = async (action: string) => {
    await selectWords(page, shown);
    await page.getByLabel(action, { exact: true }).click();
  };
  // Both actions must ask before sending anything. The sheet of the second one stays open, because
  // its "Agree" is pressed below.
  for (const action of ["Dictionary", "Translate"]) {
    await choose(action);
    await page.getByRole("button", { name: "Agree" }).waitFor();
    if (action === "Dictionary") await closeSheet(page);
  }
  // Proves that the recording works: requests to the account server were seen. An empty list of
  // leaks would mean little without it.
  expect(sent.some((request) => request.includes(server.url))).toBe(true);
  expect(leaked()).toEqual([]);

  // Control: after the user has agreed, a translation request is recorded.
  await press("Agree");
  await sheetsGone(page);
  // Agreeing closes the sheet, so the word is selected and the translation asked for again.
  await choose("Translate");
  await page.getByRole("dialog").getByText("a feather").first().waitFor();
  // The same filter now finds the word, so its empty result above was not due to a pattern that
  // never matches.
  expect(leaked()).not.toEqual([]);
});
