// How a library of 10,000 books and 50,000 notes shows, scrolls, sorts and searches.

import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { loadTypeScript } from "./loadTypeScript.mjs";
import { measureInPage } from "./measureInPage.mjs";
import { withPage } from "./withPage.mjs";

/**
 * Shows the built app with a large library and times what a user does in it. `measureLibrary`
 * first lets a page store the records, then adds the files from Node, and opens the app on the
 * same data folder. `measure` then goes through starting, scrolling, sorting, searching and
 * deleting. Deleting comes last because it empties the library, and the titles that the steps wait
 * for follow from the numbers in `largeLibrary.ts`.
 */
const ROUNDS = 7;
/**
 * Takes the upper of the two middle values for an even count: the fourth smallest of six.
 */
const median = (times) => times.toSorted((a, b) => a - b)[times.length >> 1];

/** @returns {Promise<{ name: string, figure: string }[]>} */
export async function measureLibrary() {
  const data = mkdtempSync(join(tmpdir(), "veldo-bench-library-"));
  try {
    await measureInPage("bench/largeLibrary.ts", data);
    await addFiles(join(data, "documents"));
    return await withPage("dist", measure, data);
  } finally {
    rmSync(data, { recursive: true });
  }
}

/** Every book has its file and a cover. */
async function addFiles(documents) {
  const { bookKeys } = await loadTypeScript("bench/bookKeys.ts");
  const { makePng } = await loadTypeScript("engine/test/makePng.ts");
  const cover = makePng(300, 400);
  for (const folder of ["book", "cover"]) mkdirSync(join(documents, folder), { recursive: true });
  for (const key of bookKeys) {
    writeFileSync(join(documents, "book", `${key}.epub`), "");
    writeFileSync(join(documents, "cover", `${key}.png`), cover);
  }
}

async function measure(page, address) {
  // The second page gets no data folder, so its library is empty and serves as the baseline.
  const start = await withPage("dist", (bare, at) => compareStarts([page, address], [bare, at]));
  const { dropped, all } = await scroll(page);
  const share = ((100 * dropped) / all).toFixed(1);
  const frames = { name: "frames dropped while scrolling", figure: `${dropped} of ${all} (${share} %)` };
  return [...start, frames, ...(await sortAndSearch(page)), await deleteAll(page)];
}

/** Alternates between both, each in a browser that has cached the page. */
async function compareStarts(large, empty) {
  const [first, bare] = [[], []];
  // Runs eight rounds for seven results: the first fills the browser's cache, and `slice(1)` drops
  // it below.
  for (let round = 0; round <= ROUNDS; round++) {
    bare.push(await timeOfStart(...empty, "Empty book list"));
    first.push(await timeOfStart(...large, "Total 10000 books"));
  }
  const [full, none] = [first, bare].map((times) => Math.round(median(times.slice(1))));
  const figure = `${full} ms, ${(full / none).toFixed(2)} × an empty library's ${none} ms`;
  return [{ name: "from the address to the first books", figure }];
}

async function timeOfStart(page, address, text) {
  await page.goto("about:blank");
  await page.goto(address, { waitUntil: "commit" });
  // Runs in the page and is polled until it gives a truthy value. That value is the page's own
  // clock, which starts with the navigation, so the way back to Node is not counted.
  const isThere = (wanted) =>
    document.getElementById("root")?.textContent.includes(wanted) && performance.now();
  const time = await (await page.waitForFunction(isThere, text)).jsonValue();
  // Waits until it is idle, so that it does not slow down the other page.
  await page.waitForLoadState("networkidle");
  return time;
}

/** From the click or the letter that `act` causes to the first frame whose topmost row holds this text. */
async function timeOfAnswer(page, text, act) {
  // The function returns nothing, so this call ends as soon as the listeners are in place. If it
  // returned the promise, it would wait for an event that `act` has yet to cause.
  await page.evaluate((wanted) => {
    const topmost = () =>
      [...document.querySelectorAll("[data-row]")]
        .filter((row) => row.getBoundingClientRect().bottom > 200)
        .sort((a, b) => a.getBoundingClientRect().top - b.getBoundingClientRect().top)[0];
    window.answerTime = new Promise((resolve, reject) => {
      setTimeout(() => reject(new Error(`"${wanted}" never came to the top`)), 30_000);
      // An event's `timeStamp` runs on the same clock as `performance.now()`, so the difference
      // includes the time that the event waited for its handler.
      const watch = ({ timeStamp }) => {
        const look = () =>
          topmost()?.textContent.includes(wanted)
            ? resolve(performance.now() - timeStamp)
            : requestAnimationFrame(look);
        requestAnimationFrame(look);
      };
      for (const type of ["click", "input"]) addEventListener(type, watch, { capture: true, once: true });
    });
  }, text);
  await act();
  return page.evaluate(() => window.answerTime);
}

async function sortAndSearch(page) {
  const button = (name) => page.getByRole("button", { name, exact: true }).last();
  const scrollFar = async () => {
    await page.waitForTimeout(600);
    await page.mouse.move(200, 600);
    // The wheel acts on what lies under the mouse, so the mouse has to be over the list first.
    await page.mouse.wheel(0, 200_000);
    await page.waitForTimeout(600);
  };
  // Returns a function, so nothing is clicked before `row` asks. Opening the menu and choosing the
  // kind of sorting happen before the clock starts, and the click on the order is what gets timed.
  const sort = (title, order, top) => async () => {
    await button("More").click();
    await page.getByText(title).click();
    await page.waitForTimeout(600);
    return timeOfAnswer(page, top, () => button(order).click());
  };
  const search = (query, top) => () => timeOfAnswer(page, top, () => page.getByRole("searchbox").fill(query));
  /** Two questions in turns, each asked of a list that has been scrolled far. */
  const row = async (name, ...questions) => {
    const times = [];
    for (let round = 0; round < 6; round++) {
      await scrollFar();
      // Even rounds ask the first question and odd ones the second, three times each, so the list
      // has to change in every round. The sixth round leaves the second question's state behind.
      times.push(await questions[round % 2]());
    }
    return { name, figure: `${Math.round(median(times))} ms, at most ${Math.round(Math.max(...times))} ms` };
  };

  const books = (order, top) => sort("Book sorting", `Sort by ${order}`, top);
  const rows = [
    await row(
      "books in a new order: by name",
      books("descending book name", "Title 9999"),
      books("ascending book name", "Title 0"),
    ),
    await row(
      "books in a new order: by size, by progress",
      books("descending file size", "Title 2081"),
      books("descending reading progress", "Title 7919"),
    ),
  ];
  await button("Search").click();
  // Titles that begin with 2 number 1 + 10 + 100 + 1,000 = 1,111. The search for all expects Title
  // 7919 on top because the list is still sorted by descending progress from the row before.
  rows.push(
    await row(
      "a search that finds 1,111 books, or all",
      search("Title 2", "Title 2"),
      search("Title", "Title 7919"),
    ),
  );
  await button("Exit").click();

  await page.getByRole("tab", { name: "Note" }).click();
  await button("Highlights").click();
  const notes = (order, top) => sort("Note sorting", `Sort by ${order} add time`, top);
  rows.push(
    await row("notes in a new order", notes("ascending", "No. 0."), notes("descending", "No. 49999.")),
  );
  await button("Search").click();
  // The notes are still in descending order from the row before. So the highest match comes first:
  // 29999 among the 11,111 numbers that begin with 2, and 49999 among all.
  rows.push(
    await row(
      "a search that finds 11,111 notes, or all",
      search("No. 2", "No. 29999."),
      search("sentence", "No. 49999."),
    ),
  );
  await button("Exit").click();
  // `deleteAll` needs the book list on the screen.
  await page.getByRole("tab", { name: "Home" }).click();
  return rows;
}

async function deleteAll(page) {
  await page.getByRole("button", { name: "More" }).click();
  await page.getByText("Multi-select").click();
  await page.getByRole("checkbox").first().waitFor();
  await page.evaluate(() => {
    window.longestTask = 0;
    // Browsers report a long task from 50 ms on, so a result of 0 means that no task took that
    // long.
    new PerformanceObserver((tasks) => {
      window.longestTask = Math.max(
        window.longestTask,
        ...tasks.getEntries().map(({ duration }) => duration),
      );
    }).observe({ type: "longtask" });
  });
  await page.getByRole("button", { name: "Select all" }).click();
  // The seconds run from here, with all books selected, while the longest task also covers the
  // selecting.
  const start = Date.now();
  await page.getByRole("button", { name: "Delete" }).click();
  await page.getByRole("button", { name: "Confirm" }).click();
  await page.getByText("Clear successfully").waitFor({ timeout: 120_000 });
  const seconds = ((Date.now() - start) / 1000).toFixed(1);
  const longest = await page.evaluate(() => Math.round(window.longestTask));
  return {
    name: "selecting and deleting all books",
    figure: `${seconds} s, the screen held for ${longest} ms at most`,
  };
}

/** Scrolls at a speed at which titles can just be read, and counts the frames. */
async function scroll(page) {
  await page.evaluate(() => {
    window.frameTimes = [];
    window.scrollTimes = [];
    const tick = (now) => {
      window.frameTimes.push(now);
      requestAnimationFrame(tick);
    };
    requestAnimationFrame(tick);
    // Scroll events of an element do not bubble, so the window sees them in the capture phase.
    addEventListener("scroll", () => window.scrollTimes.push(performance.now()), { capture: true });
  });
  const session = await page.context().newCDPSession(page);
  // A negative distance scrolls down: 12,000 pixels at 1,500 a second take 8 seconds.
  const gesture = { x: 200, y: 600, yDistance: -12_000, speed: 1_500, gestureSourceType: "mouse" };
  await session.send("Input.synthesizeScrollGesture", gesture);
  return page.evaluate(() => {
    // Without this check, a gesture that missed the list would pass for a smooth one.
    const hasScrolled = [...document.querySelectorAll("div")].some(({ scrollTop }) => scrollTop > 10_000);
    if (!hasScrolled) throw new Error("The library did not scroll");
    // Keeps the frames between the first and the last scroll event, as the still screen before and
    // after would flatter the share.
    const [start, end] = [window.scrollTimes[0], window.scrollTimes.at(-1)];
    const times = window.frameTimes.filter((time) => time >= start && time <= end);
    const gaps = times.slice(1).map((time, at) => time - times[at]);
    // The frame rate of a headless browser is not always 60.
    const usual = gaps.toSorted((a, b) => a - b)[gaps.length >> 1];
    // A gap counts as the number of usual gaps that fit into it, less the one that was shown. With
    // 16.7 ms as usual, a gap of 50 ms means two dropped frames.
    const dropped = gaps.reduce((sum, gap) => sum + Math.round(gap / usual) - 1, 0);
    return { dropped, all: gaps.length + dropped };
  });
}
