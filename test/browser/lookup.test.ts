// Tests translation, dictionary and AI questions in an open book, with a real account server and with the user's own
// model.

import { readFileSync } from "node:fs";
import type { Page } from "playwright-core";
import { afterAll, expect, it, onTestFinished, vi } from "vitest";
import { makeEpub } from "../../engine/test/makeEpub";
import { programOf } from "../../scripts/debianPackages.mjs";
import { eventOf, startLanguageModel } from "../account/languageModel";
import { startTestServer } from "../account/testServer";
import { makeBookFolder } from "../bookFolder";
import { closeSheet, openApp, sheetsGone } from "./app";
import { markedWords, selectWords, shownText, turned } from "./readerPage";
import { chooseEmail, signInByEmail } from "./signIn";

/**
 * One model serves all tests of the file. Its list of questions and its way of answering are
 * therefore reset in start.
 */
const model = await startLanguageModel();
afterAll(model.stop);

const sentence = "Все счастливые семьи похожи друг на друга.";
const novel = makeEpub({ chapters: [{ name: "one.xhtml", title: "Один", body: `<p>${sentence}</p>` }] });
const entry = {
  pronunciation: "[ˈsʲemʲji]",
  form: ["семья", "семей"],
  meaning: [
    {
      type: "noun",
      definition: "families",
      examples: [{ sentence: "Две семьи", translation: "Two families" }],
    },
  ],
};
const richAnswer =
  '## Families\nThey are **alike**, $x^2$ of `them`:\n\n- one\n- two\n\n| kind | count |\n|---|---|\n| happy | 1 |\n\n$$\\frac{a}{b}$$\n\n<img src="https://evil.example/a.png"> ![spy](https://evil.example/b.png) [bad](javascript:alert(1))';

/** The model's answers, chosen by a text in the question. */
const answers: [string, string][] = [
  ["Name the language", '{"language":"Russian"}'],
  ["dictionary entry", JSON.stringify(entry)],
  ["You are a dictionary", "The plural of *семья*."],
  ["Translate each", '{"texts":["All happy families are alike."]}'],
  ["French", "familles heureuses"],
  ["Translate the", "happy families"],
  ["Again", "1. ".repeat(5_000)],
  ["Third", richAnswer],
  ["", "It is about families."],
];
/**
 * The first cue found in the question wins, so the order of the list matters: a question with both
 * "French" and "Translate the" gets the French answer. "Again" stands before "Third" so that it
 * still wins when the earlier conversation is sent along.
 */
const respond: typeof model.respond = (response, asked) => {
  const answer = answers.find(([cue]) => asked.includes(cue))?.[1] ?? "";
  // Sends each character as an event of its own, so the app has to put the answer together from
  // many small pieces. Spreading the string splits it by code points and breaks no character
  // apart.
  response.end(`${[...answer].map(eventOf).join("")}data: [DONE]\n\n`);
};

async function start(folder: string) {
  // A test may have replaced respond, and the questions of earlier tests would spoil the checks on
  // asked. Both are set anew on the shared object.
  Object.assign(model, { respond, asked: [] });
  const server = await startTestServer({ languageModel: model.settings });
  const app = await openApp({}, folder, server.url);
  onTestFinished(async () => {
    await app.close();
    await server.stop();
  });
  // Loads the address anew, and only when no sheet is open any more.
  const go = async (path: string) => {
    await sheetsGone(app.page);
    await app.page.goto(app.host.origin + path);
  };
  return { ...app, server, go };
}

const press = (page: Page, name: string | RegExp) =>
  page.getByRole("button", { name, exact: true }).last().click();
const said = (page: Page, text: string) => page.getByRole("dialog").getByText(text).first().waitFor();
const poll = <Value>(read: () => Promise<Value>) =>
  expect.poll(() => read().catch(() => null), { timeout: 60_000 });

/**
 * Selects words in the book and presses an action of the menu that appears. If the menu does not
 * come within 5 seconds, the selection is made again, for up to a minute.
 */
async function choose(page: Page, words: string, action: string): Promise<void> {
  const item = page.getByLabel(action, { exact: true });
  // No hand selects again so soon after a sheet has closed: the app may still clear the former selection.
  await vi.waitFor(
    async () => {
      await selectWords(page, words);
      await item.waitFor({ timeout: 5_000 });
    },
    { timeout: 60_000 },
  );
  await item.click();
}

async function chooseMode(page: Page, mode: string): Promise<void> {
  await press(page, "More");
  await page.getByText(mode, { exact: true }).click();
}

it("keeps the book open for a signed-out user, and leads to the login and back", async () => {
  const { page, server, go, errors } = await start(await makeBookFolder(novel));
  await go("/reader");
  await turned(page);
  for (const action of ["Dictionary", "Translate"]) {
    await choose(page, "счастливые семьи", action);
    await said(page, "Please sign in to use this feature");
    expect(new URL(page.url()).pathname).toBe("/reader");
    // The sheet stays open after Translate, because the login button pressed next is in it.
    if (action === "Dictionary") await closeSheet(page);
  }
  await press(page, "Member login");
  await chooseEmail(page, server);
  // The login returns to the book and not to the start page, and the same action now gets its
  // answer.
  await page.waitForURL("**/reader");
  await choose(page, "счастливые семьи", "Translate");
  await said(page, "happy families");
  expect(errors).toEqual([]);
});

it("translates, explains and discusses a Russian book", { timeout: 300_000 }, async () => {
  const { page, server, go, errors } = await start(await makeBookFolder(novel));
  await signInByEmail(page, server);
  await go("/reader");
  await turned(page);

  await choose(page, "счастливые семьи", "Translate");
  await said(page, "happy families");
  // The language in brackets comes from a question of its own to the model, the one that asks it
  // to name the language.
  await said(page, "Automatic (Russian)");
  // The selected words are a message by themselves, with no instruction mixed into them.
  expect(JSON.stringify(model.asked)).toContain('"content":"счастливые семьи"');
  await press(page, "Target language: English");
  await page.getByRole("searchbox").fill("fren");
  await press(page, "French");
  await said(page, "familles heureuses");
  // The list of languages has to be gone first, so that the sheet closed next is the translation.
  await expect.poll(() => page.getByRole("dialog").count(), { timeout: 60_000 }).toBe(1);
  await closeSheet(page);

  await choose(page, "семьи", "Dictionary");
  // The dictionary asks twice: this text is from the structured entry, and the next one from the
  // free explanation. The asterisks around the word there have become formatting and are no longer
  // in the text.
  await said(page, "Two families");
  await said(page, "The plural of семья.");
  await closeSheet(page);

  await page.mouse.click(200, 400);
  await press(page, "AI assistant");
  for (const [at, question] of ["First?", "Second?", "Third?"].entries()) {
    await page.getByRole("textbox").fill(question);
    await press(page, "Send");
    // Each finished answer has such a button. For the third question the index is 2, so the wait
    // ends only when a third one is there.
    await page.getByRole("button", { name: "Report reason" }).nth(at).waitFor();
    // Every question takes the text of the book along, not just the first.
    expect(JSON.stringify(model.asked.at(-1))).toContain(sentence);
  }
  const sheet = page.getByRole("dialog");
  await sheet.getByRole("cell", { name: "happy" }).waitFor();
  await sheet.locator("mfrac").waitFor();
  // The answer names two pictures and a script link. No image element may come of them: the
  // Markdown picture becomes an ordinary link, and the script link is none at all.
  expect(await sheet.locator("img").count()).toBe(0);
  expect(await sheet.getByRole("link").allTextContents()).toEqual(["spy"]);
  // The wait for the download starts together with the press. Started after it, it could miss the
  // event.
  const [download] = await Promise.all([page.waitForEvent("download"), press(page, "Export conversation")]);
  expect(download.suggestedFilename()).toMatch(
    /^VeldoReader-Reading-Assistant-A small book-\d{4}-\d\d-\d\d\.json$/,
  );
  const { messages } = JSON.parse(readFileSync(await download.path(), "utf8"));
  // Three questions and their answers are six messages, so from index 4 on only the third pair is
  // left. The export holds the answer as the model wrote it, not as it is displayed.
  expect(messages.slice(4)).toEqual([
    { role: "user", content: "Third?" },
    { role: "assistant", content: richAnswer },
  ]);
  // A small model may repeat itself.
  await page.getByRole("textbox").fill("Again?");
  await press(page, "Send");
  // The answer has 15,000 characters, each sent as its own event. The sheet has to show its
  // beginning and still close.
  await said(page, "1. 1. 1.");
  await closeSheet(page);

  await choose(page, "похожи", "Highlight");
  await press(page, "Highlight background: #CEFACD");
  await poll(() => markedWords(page)).toEqual(["похожи"]);
  await page.mouse.click(200, 400);
  await chooseMode(page, "Bilingual translation");
  await poll(() => shownText(page)).toContain("All happy families are alike.");
  const requests = model.asked.length;
  await page.reload();
  await poll(() => shownText(page)).toContain("All happy families are alike.");
  // After the reload the translation has to come from what was stored, so the number of questions
  // stays the same.
  expect(model.asked.length).toBe(requests);
  // The highlight still finds its word although the translation now stands in the page as well.
  await poll(() => markedWords(page)).toEqual(["похожи"]);
  expect(errors).toEqual([]);
});

it("translates with the user's own model, after it has rejected the first request", {
  timeout: 300_000,
}, async () => {
  const { page, go } = await start(await makeBookFolder(novel, { appSkin: "night" }));
  await go("/setting/api-service");
  await press(page, "Add translation API");
  await press(page, /^Deepl/);
  await page.getByLabel("keyType").fill("free");
  await page.getByLabel("apiKey").fill("a key of Deepl");
  await press(page, "Add");
  await page.getByRole("button", { name: "Edit: Deepl (API Key)" }).waitFor();

  await go("/setting/ai-service");
  await press(page, "Add new model");
  await press(page, "Custom model");
  // The endpoint is the test's own model, so the questions sent with the user's key can be read
  // afterwards.
  const form = {
    "API Key": "my own key",
    Endpoint: model.settings.url,
    "Model name": "Mine",
    "Model ID": "small",
  };
  for (const [name, text] of Object.entries(form)) await page.getByLabel(name, { exact: true }).fill(text);
  await press(page, "Add");
  await sheetsGone(page);
  await press(page, "AI translation model: Not set");
  await press(page, "Mine");
  await sheetsGone(page);

  await go("/setting/thirdparty-service");
  await page.getByRole("switch", { name: "Enable thirdparty translator" }).click();
  await press(page, /^Select default translator/);
  await page.getByText("Deepl (API Key)").waitFor();
  // Two translators are set up by now. The list has to show both, and the one with the user's
  // model is chosen.
  await page.getByText("Custom AI Translation").click();
  await page.getByText("Modification successful").waitFor();

  await go("/reader");
  await turned(page);
  // The refusal repeats the key in its message. The sheet is expected to name the host that
  // refused the login.
  model.respond = (response) => response.writeHead(401).end('{"error":{"message":"Wrong: my own key"}}');
  await choose(page, "счастливые семьи", "Translate");
  await said(page, `${new URL(model.settings.url).host} does not accept the login`);
  // Restored before the next press, so that the same request succeeds on the second try.
  model.respond = respond;
  await press(page, "Try again");
  await said(page, "happy families");
  // The key typed into the form arrives as a bearer token, which shows that the model was asked
  // with the user's own settings.
  expect(model.asked.at(-1)?.key).toBe("Bearer my own key");
});

// Skipped on machines where the tesseract program is not found, as the text recognition depends on
// it.
it.skipIf(!programOf("tesseract"))("reads a scanned PDF as text", { timeout: 300_000 }, async () => {
  const scan = readFileSync(`${import.meta.dirname}/../account/scan.pdf`);
  // The record has to say that the file is a PDF and a scanned one, since makeBookFolder is
  // otherwise used here for an EPUB.
  const folder = await makeBookFolder(scan, {}, 1, { format: "PDF", description: "scanned" });
  const { page, server, go } = await start(folder);
  await signInByEmail(page, server);
  await go("/pdf-reader");
  await page.locator("#root iframe").first().waitFor();
  await page.keyboard.press("Enter");
  await chooseMode(page, "Convert PDF to Text");
  await poll(() => shownText(page)).toContain("The lighthouse keeper slept.");
  // The recognised text is also kept on disk, in the folder that the app was started on.
  expect(readFileSync(`${folder}/cache/temp/ocr/7_0.json`, "utf8")).toContain("lighthouse");
});
