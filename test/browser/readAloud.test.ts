// Reads a book aloud with real audio clips. The test delays the end of each clip to check the page meanwhile.

import type { Page } from "playwright-core";
import { expect, it, onTestFinished } from "vitest";
import { makeEpub } from "../../engine/test/makeEpub";
import { makePng } from "../../engine/test/makePng";
import { programOf } from "../../scripts/debianPackages.mjs";
import type { Note } from "../../src/kit/records/records";
import { startTestServer } from "../account/testServer";
import { makeBookFolder, putNotes } from "../bookFolder";
import { testNote } from "../testRecords";
import { openApp, sheetsGone } from "./app";
import { chooseFromMenu, firstWord, markedWords, selectWords, turned } from "./readerPage";
import { signInByEmail } from "./signIn";

/**
 * Lives in the page, not in the test's process: listen fills it, and the helpers below reach it
 * through evaluate.
 */
declare global {
  var ear: {
    /** The sound that has ended last. */
    sound?: HTMLAudioElement;
    sounds: HTMLAudioElement[];
    /** The URL of the clip that has been played to its end. */
    held: string;
    mediaKeys: Record<string, () => void>;
  };
}

/**
 * Playwright sends this function to the page as source text, so it can't use anything from the
 * module around it. It runs again at each page load, which also empties ear.
 */
function listen(): void {
  globalThis.ear = { held: "", mediaKeys: {}, sounds: [] };
  // Keeps the app's handlers so that mediaKey can call them, as there is no real media key to
  // press. A handler that was removed with null does nothing.
  navigator.mediaSession.setActionHandler = (action, handler) => {
    ear.mediaKeys[action] = () => handler?.({ action });
  };
  globalThis.Audio = class extends Audio {
    constructor(sample?: string) {
      super(sample);
      // A sound created with an address is left alone; its end is not held back.
      if (sample) return;
      ear.sounds.push(this);
      // Being added in the constructor, this listener comes before those of the app and can keep
      // the real end of a clip from them. The event that release sends is not trusted, so it
      // passes through and the app goes on.
      this.addEventListener("ended", (event) => {
        if (!event.isTrusted) return;
        event.stopImmediatePropagation();
        ear.sound = this;
        // A clip of 0.05 seconds or less gets a text that matches no file, so a silent clip fails
        // the test instead of counting as heard.
        ear.held = this.duration > 0.05 ? this.src : "nothing to hear";
      });
    }
  };
}

const sentences = (word: string, count: number) =>
  Array.from({ length: count }, (_, at) => `${word}${at} isn't.`);
const chapter = (name: string, texts: string[], style = "") => ({
  name: `${name}.xhtml`,
  title: name,
  body: texts.map((text) => `<p style="${style}">${text}</p>`).join(""),
});

async function start(
  book: Uint8Array,
  settings: Record<string, string>,
  server?: string,
  notes: Note[] = [],
) {
  const folder = await makeBookFolder(book, { speechSpeed: "3.0", ...settings });
  await putNotes(folder, notes);
  const app = await openApp({}, folder, server);
  onTestFinished(() => app.close());
  // The script takes effect from the next page load, so the page, which is already open, has to be
  // reloaded.
  await app.page.addInitScript(listen);
  await app.page.reload();
  return app;
}

const poll = <Value>(read: () => Promise<Value>) =>
  expect.poll(() => read().catch(() => null), { timeout: 50_000 });
const press = (page: Page, name: string | RegExp) =>
  page.getByRole("button", { name, exact: true }).last().click();
const marked = async (page: Page) => (await markedWords(page, ".pavrik-highlight-text"))?.join("");
/**
 * Waits until a clip has been played to its end and gives its URL. An empty string means that none
 * has, which is why it is cleared before each step that leads to another clip.
 */
const held = async (page: Page) => String(await (await page.waitForFunction(() => ear.held)).jsonValue());
const release = (page: Page) =>
  page.evaluate(() => {
    // Cleared before the event, since the event may start the next clip.
    ear.held = "";
    ear.sound?.dispatchEvent(new Event("ended"));
  });
/** Ends the current sound; then another app takes over the audio output just as the next one starts. */
const releaseAndSilence = (page: Page) =>
  page.evaluate(() => {
    ear.held = "";
    ear.sound?.dispatchEvent(new Event("ended"));
    // Sending the event runs the app's listeners at once, so a sound that they start is already
    // playing when this loop pauses it.
    for (const sound of ear.sounds) sound.pause();
  });
const mediaKey = (page: Page, action: string) =>
  page.evaluate((name) => {
    ear.held = "";
    ear.mediaKeys[name]?.();
  }, action);
const setHidden = (page: Page, hidden: boolean) =>
  page.evaluate(
    (value) => {
      // Must be configurable, because the property is defined a second time when the page becomes
      // visible again.
      Object.defineProperty(document, "visibilityState", { value, configurable: true });
      document.dispatchEvent(new Event("visibilitychange"));
    },
    hidden ? "hidden" : "visible",
  );

async function openPlayer(page: Page): Promise<void> {
  await page.mouse.click(200, 10);
  await press(page, "Text to speech");
}

const withEspeak = it.skipIf(!programOf("espeak"));

withEspeak(
  "reads on over pages and chapters, also hidden, to the end of the book",
  { timeout: 300_000 },
  async () => {
    const [one, two, three] = [sentences("a", 7), sentences("b", 2), sentences("c", 6)];
    // These chapters have no words. Reading must pass over them on its way from a6 to b0 and from
    // b1 to c0.
    const picture = (name: string) => ({ name, body: '<img src="p.png" alt=""/>' });
    // The space makes the paragraphs so tall that the seven sentences don't fit on one page, so
    // reading has to turn it.
    const tall = "padding-bottom: 160px";
    const chapters = [
      chapter("One", one, tall),
      picture("p.xhtml"),
      chapter("Two", two),
      picture("q.xhtml"),
      chapter("Three", three, tall),
    ];
    const { page, errors } = await start(makeEpub({ chapters, files: { "p.png": makePng(60, 80) } }), {});
    const orders: { text: string; to: string }[] = [];
    page.on(
      "request",
      (request) => request.url().endsWith("/synthesize") && orders.push(request.postDataJSON()),
    );
    const heard = async () => {
      const address = await held(page);
      // Clips are ordered ahead of time, so the last order need not be the one heard. The file
      // name in the clip's URL tells which text belongs to it.
      return orders.find(({ to }) => address.includes(to.replace("file://", "")))?.text;
    };
    // The clip is held at its end while its sentence and highlight are compared, so the page can't
    // run ahead. A hidden page is checked by sound alone.
    const hear = async (texts: string[], isShown = true) => {
      for (const text of texts) {
        expect(await heard()).toBe(text);
        if (isShown) await poll(() => marked(page)).toBe(text);
        await release(page);
      }
    };

    await page.getByRole("button", { name: "A small book" }).last().click();
    await turned(page);
    // Opening and closing the sheet leaves no highlight on the page.
    await openPlayer(page);
    await poll(() => marked(page)).toBe(one[0]);
    await page.keyboard.press("Escape");
    await sheetsGone(page);
    await poll(() => marked(page)).toBe("");
    await openPlayer(page);
    await press(page, "Play");
    await page.getByText("Please select a voice first").waitFor();
    // Choosing a voice returns to the book and starts reading aloud.
    await press(page, "eSpeak English (America)");
    await hear(one.slice(0, 6));
    await turned(page, "a0");

    // Reading goes on after another voice was chosen.
    await heard();
    await press(page, "Select TTS voice");
    await press(page, "eSpeak English (America, New York City)");
    // Forgets the clip of the old voice. The next one heard must be a6 again, in the new voice.
    await page.evaluate(() => {
      ear.held = "";
    });
    await page.goBack();
    expect(await heard()).toBe(one[6]);
    await openPlayer(page);
    await mediaKey(page, "previoustrack");
    // One step back from a6 leads to a5, so a5, a6 and then b0 follow, across the picture between
    // the chapters.
    await hear([...one.slice(5), ...two.slice(0, 1)]);
    await heard();
    await setHidden(page, true);
    await hear([...two.slice(1), ...three.slice(0, 4)], false);
    expect(await heard()).toBe(three[4]);
    // The sound of c5 is stopped from outside while the page is hidden. Once visible, the page
    // must take it up again, so c5 is still heard to its end.
    await releaseAndSilence(page);
    await setHidden(page, false);
    await hear(three.slice(5));
    await page.getByRole("button", { name: "Play", exact: true }).waitFor();

    // Tests tapping a sentence, and the sleep timer.
    await press(page, "Speech options");
    await page.getByRole("slider", { name: "Set timer" }).press("ArrowRight");
    await page.keyboard.press("Escape");
    await press(page, "c2 isn't.");
    await press(page, "Play");
    expect(await heard()).toBe(three[2]);
    // The clock jumps ahead by 301 seconds, past the time set with one step of the slider. The
    // clip of c2 is still held, so it is the timer that stops the reading.
    await page.evaluate(() => {
      const { now } = Date;
      Date.now = () => now() + 301_000;
    });
    await page.getByRole("button", { name: "Play", exact: true }).waitFor();
    expect(errors).toEqual([]);
  },
);

withEspeak(
  "begins at a chosen sentence with the server's voice, once allowed, and keeps its clips",
  { timeout: 300_000 },
  async () => {
    const server = await startTestServer();
    onTestFinished(server.stop);
    const texts = sentences("a", 3_000);
    const voice = {
      speechEngine: "official-ai-voice-plugin",
      speechVoice: "af_bella",
      speechLanguage: "en-US",
    };
    const book = makeEpub({ chapters: [chapter("One", texts)] });
    const { page, host, errors } = await start(book, { ...voice, isDisableAI: "yes" }, server.url);
    await signInByEmail(page, server);
    await page.goto(`${host.origin}/menu-layout`);
    // Makes room in the menu for selected words by removing "Share", so that readFrom can press
    // "Speak" there.
    for (const name of ["Disable Share", "Add Speak", "Confirm"]) await press(page, name);
    const asked: string[] = [];
    page.on("request", (request) => {
      // The name of the call may stand in the address or in a header, so both are searched.
      const isSpeech = `${request.url()} ${request.headers()["x-veldo-data"]}`.includes("get_tts_audio");
      if (isSpeech) asked.push(request.postDataJSON().text);
    });
    // Starts from a selection in the book: "a5 isn" is part of a sentence, and the player must
    // mark the whole sentence as current before playing.
    const readFrom = async (words: string) => {
      await page.goto(`${host.origin}/reader`);
      await turned(page);
      await selectWords(page, words);
      await press(page, "Speak");
      await page.locator("[aria-current=true]", { hasText: words }).waitFor();
      await press(page, "Play");
    };

    await readFrom("a5 isn");
    await press(page, "Agree");
    await sheetsGone(page);
    // Agreeing alone sends nothing; the first request comes after "Play" is pressed again.
    expect(asked).toEqual([]);
    await openPlayer(page);
    await press(page, "Play");
    const first = await held(page);
    // While a5 is held, 21 texts are asked for: a5 itself and the 20 after it. They are sorted
    // because their order of arrival isn't fixed.
    await poll(async () => [...asked].sort()).toEqual(texts.slice(5, 26).sort());

    // The current sentence keeps its position in the list.
    const current = page.getByRole("dialog").locator("[aria-current=true]");
    const top = Math.round((await current.boundingBox())?.y ?? 0);
    // Thirty steps from a5 lead to a35. The list must move under the current sentence, which may
    // shift by less than 3 pixels.
    for (let step = 0; step < 30; step++) await mediaKey(page, "nexttrack");
    await poll(() => current.textContent()).toBe(texts[35]);
    await poll(async () => Math.abs(((await current.boundingBox())?.y ?? 0) - top)).toBeLessThan(3);
    await poll(() => marked(page)).toBe(texts[35]);

    await page.keyboard.press("Escape");
    await sheetsGone(page);
    await page.mouse.click(200, 10);
    await press(page, "Exit");
    // After leaving, the sound must have lost its address. If no sound were known, the value would
    // be undefined and the check would fail.
    await poll(() => page.evaluate(() => ear.sound?.hasAttribute("src"))).toBe(false);

    await page.goto(`${host.origin}/reader`);
    await turned(page);
    // The book opens near a35, so it is turned back page by page until a0 comes first; a5 can be
    // selected there. Passing the old word makes turned wait for each change.
    for (let word = await firstWord(page); word !== "a0"; word = await turned(page, word))
      await page.keyboard.press("ArrowLeft");
    await readFrom("a5 isn");
    // The same URL and a single request for a5 show that the clip was kept, even though the page
    // has been loaded anew.
    expect(await held(page)).toBe(first);
    expect(asked.filter((text) => text === texts[5])).toHaveLength(1);
    expect(errors).toEqual([]);
  },
);

withEspeak("opens a book where somebody has listened from a note, also within its page", async () => {
  const chapters = ["a", "b"].map((word) => chapter(word, sentences(word, 40)));
  // Chapters count from 0, so this place is the start of the second chapter, where b0 stands.
  const cfi = JSON.stringify({ chapterDocIndex: "1", count: "0" });
  const note = testNote({ key: "1", bookKey: "7", text: "b0", cfi, notes: "On the tides" });
  const voice = { speechEngine: "system", speechVoice: "espeak:gmw/en-US", speechLanguage: "en-US" };
  const { page } = await start(makeEpub({ chapters }), voice, undefined, [note]);
  await page.getByRole("tab", { name: "Note" }).click();
  await page.getByText("On the tides").click();
  expect(await turned(page)).toBe("b0");
  await openPlayer(page);
  await press(page, "Play");
  // Waits until something has been heard, so that pausing ends a real reading.
  await held(page);
  await press(page, "Pause");
  await page.keyboard.press("Escape");
  await page.getByRole("dialog").waitFor({ state: "detached" });
  await chooseFromMenu(page, "Exit");
  await page.getByRole("tab", { name: "Home" }).click();
  await press(page, "A small book");
  // Opened from the list this time, without the note, the book must still begin at b0 and not at
  // a0.
  expect(await turned(page)).toBe("b0");
});
