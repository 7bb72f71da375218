// How fast files become books, and how long a person waits between the tap on a book and its first page.

import { loadTypeScript } from "./loadTypeScript.mjs";
import { withPage } from "./withPage.mjs";

const BOOKS = 200;
/**
 * Odd, so that the sorted times have one in the middle: the fifth of nine.
 */
const ROUNDS = 9;

/** @returns {Promise<{ name: string, figure: string }[]>} */
export async function measureBooks() {
  const files = await makeBooks();
  return withPage("dist", async (page, address) => {
    // Must come before `goto`, or the first page would load without it.
    await page.addInitScript(watch);
    await page.goto(address);
    await page.getByText("Empty book list").waitFor();
    // The order matters: the import brings in the books that the other two open.
    return [
      ...(await measureImport(page, files)),
      ...(await measureOpening(page)),
      ...(await measureCurl(page)),
    ];
  });
}

async function makeBooks() {
  const { makeEpub, numberedText } = await loadTypeScript("engine/test/makeEpub.ts");
  const { makePng } = await loadTypeScript("engine/test/makePng.ts");
  // Comes first among the chapters, so a book opens on a page with a picture.
  const picture = { name: "cover.xhtml", body: '<img src="cover.png" alt=""/>' };
  const texts = Array.from({ length: 20 }, (_, at) => ({
    name: `${at}.xhtml`,
    title: `Chapter ${at + 1}`,
    body: numberedText(60),
  }));
  return Array.from({ length: BOOKS }, (_, at) => {
    const book = { title: `Volume ${at + 1}`, chapters: [picture, ...texts] };
    // As base64 text, because what goes to `page.evaluate` is serialized on its way.
    return Buffer.from(makeEpub({ ...book, files: { "cover.png": makePng(600, 800) } })).toString("base64");
  });
}

async function measureImport(page, files) {
  // Makes all files before the clock starts, so decoding them does not count. The start is read
  // from the page's clock, like the end below; the clock of this process has another zero.
  const time = await page.evaluate(async (books) => {
    const transfer = new DataTransfer();
    for (const [at, book] of books.entries()) {
      const content = await fetch(`data:application/epub+zip;base64,${book}`);
      transfer.items.add(new File([await content.blob()], `${at}.epub`));
    }
    const start = performance.now();
    // Forgets the pauses that making the files has caused.
    window.longestPause = 0;
    document.body.dispatchEvent(new DragEvent("drop", { dataTransfer: transfer, bubbles: true }));
    return start;
  }, files);
  await page.getByText(`Total ${BOOKS} books`).waitFor({ timeout: 600_000 });
  const { end, pause } = await page.evaluate(() => ({ end: performance.now(), pause: window.longestPause }));
  // 200 books in 20,000 ms are 10.0 a second.
  const speed = (BOOKS * 1_000) / (end - time);
  return [
    { name: `books imported a second, ${BOOKS} EPUB files`, figure: speed.toFixed(1) },
    { name: "the longest time without a new frame meanwhile", figure: `${Math.round(pause)} ms` },
  ];
}

async function measureOpening(page) {
  const times = [];
  for (let round = 0; round < ROUNDS; round++) {
    // Nobody finds their book at once. The app uses that time to load the reader's page.
    await page.waitForTimeout(2_000);
    // Goes from Volume 200 down to Volume 192, so no round opens a book that an earlier one has
    // opened.
    await page
      .getByRole("button", { name: `Volume ${BOOKS - round}, ` })
      .last()
      .click();
    // The click has put a new object into `window.opening`, so a `shown` from the round before
    // cannot end this wait.
    await page.waitForFunction(() => window.opening?.shown);
    times.push(await page.evaluate(() => window.opening));
    await page.keyboard.press("Escape");
    await page.getByText(`Total ${BOOKS} books`).waitFor({ state: "attached" });
  }
  // Each row takes its own median, so the two may stem from different rounds, and the multiple
  // compares medians.
  const [total, engine] = [
    times.map(({ tap, shown }) => shown - tap),
    times.map(({ asked, answered }) => answered - asked),
  ].map((each) => each.sort((a, b) => a - b)[ROUNDS >> 1]);
  return [
    { name: "from the tap on a book to its first page", figure: `${Math.round(total)} ms` },
    { name: "the engine's share of it", figure: `${Math.round(engine)} ms` },
    { name: "the whole, as a multiple of that share", figure: (total / engine).toFixed(1) },
  ];
}

async function measureCurl(page) {
  const press = (name) => page.getByRole("button", { name }).last().click();
  await press("Volume 200, ");
  await page.waitForFunction(() => window.opening?.shown);
  await page.keyboard.press("Enter");
  for (const name of ["Settings", "Page turning animation", "Flip"]) await press(name);
  // Waits until the list of choices is gone. Without `exact`, any button with "Flip" in its name
  // would do.
  await page.getByRole("button", { name: "Flip", exact: true }).waitFor({ state: "detached" });
  await page.keyboard.press("Escape");
  const gaps = [];
  for (let round = 0; round < ROUNDS; round++) {
    await page.waitForTimeout(1_500);
    // Not awaited yet: the watch must be running when the key starts the curl.
    const curl = page.evaluate(timeCurl);
    await page.keyboard.press("ArrowRight");
    gaps.push(...(await curl));
  }
  // At 60 frames a second a gap of 33 ms spans two, so one was dropped. Shown and dropped frames
  // together are those that were due.
  const dropped = gaps.reduce((sum, gap) => sum + Math.max(0, Math.round((gap * 60) / 1_000) - 1), 0);
  return [
    { name: `frames dropped during ${ROUNDS} curls`, figure: `${dropped} of ${dropped + gaps.length}` },
  ];
}

/** The times between the frames in which the next curl is on show; none when the page turns without one. */
async function timeCurl() {
  const layer = document.querySelector("[data-testid=turn-overlay]");
  const start = performance.now();
  const times = [];
  for (;;) {
    const now = await new Promise(requestAnimationFrame);
    // A curl ends with the first frame in which the layer is no longer opaque. If none starts
    // within three seconds, the list stays empty.
    if (layer.style.opacity === "1") times.push(now);
    else if (times.length > 0 || now - start > 3_000)
      return times.slice(1).map((time, at) => time - times[at]);
  }
}

/** Runs in every window, before its own scripts. */
function watch() {
  // A frame cannot write to the top window's record, so it reports the question to its parent. The
  // message goes up one level and counts only when that parent is the top window.
  if (window !== top) {
    addEventListener("message", ({ data }) => {
      if (String(data?.veldoScript).includes("initMobileBook")) parent.postMessage("engine asked", "*");
    });
    return;
  }
  // In the capture phase this runs before the app's own handlers, so their work is part of the
  // measured time.
  addEventListener("click", () => (window.opening = { tap: performance.now() }), { capture: true });
  addEventListener("message", ({ data }) => {
    if (data === "engine asked") window.opening.asked = performance.now();
    if (!String(data?.veldoMessage).includes('"content-loaded"')) return;
    window.opening.answered = performance.now();
    // A frame callback runs before its frame is painted. The timeout set in it comes after, so
    // `shown` includes the drawing.
    requestAnimationFrame(() => setTimeout(() => (window.opening.shown = performance.now())));
  });
  // A busy page delays the next callback, so the largest gap between two is the longest time it
  // stood still.
  let last = performance.now();
  const tick = (now) => {
    window.longestPause = Math.max(window.longestPause ?? 0, now - last);
    last = now;
    requestAnimationFrame(tick);
  };
  requestAnimationFrame(tick);
}
