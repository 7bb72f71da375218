// Whether the screen stays smooth while a long answer in markdown streams into the assistant.

import { once } from "node:events";
import { mkdtempSync, rmSync } from "node:fs";
import { createServer } from "node:http";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { loadTypeScript } from "./loadTypeScript.mjs";
import { measureInPage } from "./measureInPage.mjs";
import { withPage } from "./withPage.mjs";

const WORDS = 2_000;
/**
 * A pause of 10 ms after each word, so the answer takes at least 20 seconds.
 */
const WORDS_A_SECOND = 100;

const prose =
  "The keeper **climbs** the stairs each night and *trims* the lamp before the ships come in. ".repeat(4);
const section = `## The lamp\n\n${prose}\n\n- oil for a week\n- a wick of \`cotton\`\n\n| night | ships |\n|---|---|\n| first | 12 |\n\n$$\\frac{a}{b^2}$$\n\n\`\`\`\nlight(lamp)\n\`\`\`\n\n`;
/**
 * Each piece keeps the white space after its word, line breaks included, without which headings,
 * lists and tables would fall apart. A section has 92 such words; 2,000 of them end within the
 * 22nd.
 */
const words = section
  .repeat(30)
  .match(/\S+\s*/g)
  .slice(0, WORDS);

/** @returns {Promise<{ name: string, figure: string }[]>} */
export async function measureAnswer() {
  // Gives the same answer to whatever is asked, as server-sent events, one word in each.
  const model = createServer(async (_request, response) => {
    for (const content of words) {
      response.write(`data: ${JSON.stringify({ choices: [{ delta: { content } }] })}\n\n`);
      await pause(1_000 / WORDS_A_SECOND);
    }
    response.end("data: [DONE]\n\n");
  });
  // The port is known only once the server listens.
  await once(model.listen(0, "127.0.0.1"), "listening");
  const data = mkdtempSync(join(tmpdir(), "veldo-bench-answer-"));
  const endpoint = `http://127.0.0.1:${model.address().port}/v1`;
  try {
    // Runs first, on the same data folder: `measure` later presses "Edit: Mine" without having
    // made such an entry itself.
    await measureInPage("bench/ownAssistant.ts", data);
    return await withPage("dist", (page, address) => measure(page, address, endpoint), data);
  } finally {
    model.close();
    rmSync(data, { recursive: true });
  }
}

async function measure(page, address, endpoint) {
  page.setDefaultTimeout(60_000);
  // Names match in part and several buttons may fit; the last in the document is taken.
  const press = (name) => page.getByRole("button", { name }).last().click();
  const { makeEpub, numberedText } = await loadTypeScript("engine/test/makeEpub.ts");
  const { dropFiles } = await loadTypeScript("test/browser/dropFiles.ts");
  await page.goto(address);
  await page.getByText("Empty book list").waitFor();
  await dropFiles(page, {
    "a.epub": makeEpub({ title: "A small book", chapters: [{ name: "1.xhtml", body: numberedText(20) }] }),
  });
  await page.getByText("Total 1 book").waitFor();
  await page.goto(new URL("/setting/ai-service", address).href);
  await press("Edit: Mine");
  await page.getByLabel("Endpoint").fill(endpoint);
  await press("Save");
  await page.getByRole("dialog").waitFor({ state: "detached" });
  // Goes on only when the history entry has no `backLevel` left, or zero.
  await page.waitForFunction(() => !history.state?.backLevel);

  await page.goto(address);
  await press("A small book");
  const chapter = page.frameLocator("#root iframe:not([src$='#still'])").frameLocator("iframe:visible");
  await chapter.locator("p").first().selectText();
  await press("Ask AI");
  await page.getByRole("textbox").waitFor();
  // Lets the sheet settle, so that its opening does not count among the frames at rest.
  await page.waitForTimeout(2_000);
  const resting = await page.evaluate(timeFrames, 5_000);
  await press("Summarize this chapter");
  await page.getByRole("heading", { name: "The lamp" }).first().waitFor();
  // In `threadTicks` the durations are processor time, not time on the clock, so waiting adds
  // nothing. Switched on just before the frames are timed, to cover the same stretch.
  const tools = await page.context().newCDPSession(page);
  await tools.send("Performance.enable", { timeDomain: "threadTicks" });
  const streaming = await page.evaluate(timeFrames, 180_000);
  const { metrics } = await tools.send("Performance.getMetrics");
  // Seconds become milliseconds, like the gaps. With 5,000 ms of work in 20,000 ms the row says 25
  // %.
  const work = metrics.find(({ name }) => name === "TaskDuration").value * 1_000;
  const time = streaming.reduce((sum, gap) => sum + gap);
  return [
    { name: "frames dropped meanwhile", figure: dropped(streaming) },
    { name: "frames dropped while the same sheet rests", figure: dropped(resting) },
    {
      name: "processor time of the page meanwhile, as a share",
      figure: `${Math.round((100 * work) / time)} %`,
    },
  ];
}

/** The times between frames, until the answer has its buttons or the time is up. */
async function timeFrames(longest) {
  // Playwright sends this function to the page as text, so it can use nothing from this module.
  const times = [await new Promise(requestAnimationFrame)];
  while (times.at(-1) - times[0] < longest && !document.querySelector("[aria-label='Report reason']")) {
    times.push(await new Promise(requestAnimationFrame));
  }
  // `at` counts from the second frame on and so points at the one before: times 0, 16 and 50 give
  // gaps 16 and 34.
  return times.slice(1).map((time, at) => time - times[at]);
}

/**
 * Reckons with 60 frames a second. A gap of 50 ms spans three of them, so two were dropped. On a
 * faster screen a gap of 8 ms rounds to zero, and `Math.max` keeps it from counting as minus one.
 */
function dropped(gaps) {
  const count = gaps.reduce((sum, gap) => sum + Math.max(0, Math.round((gap * 60) / 1_000) - 1), 0);
  const all = count + gaps.length;
  return `${count} of ${all} (${((100 * count) / all).toFixed(1)} %)`;
}
