// How long a listener waits for the first sound, and between two sentences whose clips are there.

import { programOf } from "../scripts/debianPackages.mjs";
import { loadTypeScript } from "./loadTypeScript.mjs";
import { withPage } from "./withPage.mjs";

/**
 * Lets the built app read a made-up book aloud and times the silence before its clips. The steps
 * follow a user's way: drop the book, choose an eSpeak voice, open the book, start the speech.
 * `listen` replaces the page's `Audio` to note the waits, and the first of them is reported apart
 * from the rest.
 */
const SENTENCES = 3_000;
const HEARD = 30;

/** @returns {Promise<{ name: string, figure: string }[]>} */
export async function measureSpeech() {
  if (!programOf("espeak")) return [{ name: "espeak-ng is not installed", figure: "" }];
  const { makeEpub } = await loadTypeScript("engine/test/makeEpub.ts");
  // Has 20 different sentences, so from the 21st on the texts repeat and their clips can come from
  // a cache.
  const body = Array.from({ length: SENTENCES }, (_, at) => `<p>Line ${at % 20}.</p>`).join("");
  const book = makeEpub({ title: "Lines", chapters: [{ name: "one.xhtml", title: "One", body }] });
  return withPage("dist", async (page, address) => {
    const press = (name) => page.getByRole("button", { name }).last().click();
    // Runs in each new document before the page's own scripts, so the app finds the replaced
    // `Audio`. Each `goto` also starts `waits` afresh. The function is sent as text and cannot use
    // variables of this module.
    await page.addInitScript(listen);
    await page.goto(address);
    await page.getByText("Empty book list").waitFor();
    await page.evaluate(
      (bytes) => {
        const dataTransfer = new DataTransfer();
        dataTransfer.items.add(new File([new Uint8Array(bytes)], "lines.epub"));
        document.body.dispatchEvent(new DragEvent("drop", { dataTransfer, bubbles: true }));
      },
      [...book],
    );
    await page.getByText("Total 1 book").waitFor();
    await page.goto(new URL("/voice-list", address).href);
    await press(/^eSpeak English \(America/);
    await page.goto(address);
    await press("Lines, ");
    await page.waitForURL(/reader/);
    await page.waitForTimeout(1_000);
    await page.getByText("Book loading").waitFor({ state: "detached" });
    await page.waitForTimeout(2_000);
    await page.keyboard.press("Enter");
    await press("Text to speech");
    await page.getByText("Line 3.").first().waitFor();
    await page.waitForTimeout(2_000);
    await press(/^Play$/);
    // Waits for 31 clips: one after the press, and 30 that follow another clip.
    await page.waitForFunction((count) => window.waits.length > count, HEARD, { timeout: 120_000 });
    const [first, ...gaps] = await page.evaluate(() => window.waits);
    gaps.sort((a, b) => a - b);
    return [
      ["from the press to the first sound, by espeak-ng", first],
      [`the gap between cached sentences, in a list of ${SENTENCES}`, gaps[gaps.length >> 1]],
      ["the longest of those gaps", gaps.at(-1)],
    ].map(([name, time]) => ({ name, figure: `${Math.round(time)} ms` }));
  });
}

/** Notes how long after the last press, or the last clip's end, each clip begins. */
function listen() {
  let since = 0;
  const note = () => (since = performance.now());
  window.waits = [];
  addEventListener("pointerup", note, true);
  // The class after `extends` is read before the assignment, so it is still the browser's own
  // `Audio`.
  window.Audio = class extends Audio {
    constructor(address) {
      super(address);
      this.addEventListener("ended", note);
      this.addEventListener("playing", () => window.waits.push(performance.now() - since));
    }
  };
}
