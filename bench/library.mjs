// How a library of 10,000 books shows and scrolls.

import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { loadTypeScript } from "./loadTypeScript.mjs";
import { measureInPage } from "./measureInPage.mjs";
import { withPage } from "./withPage.mjs";

const ROUNDS = 5;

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
  const times = [];
  for (let round = 0; round < ROUNDS; round++) {
    await page.goto(address, { waitUntil: "commit" });
    await page
      .getByRole("button", { name: /^Title/ })
      .first()
      .waitFor();
    times.push(await page.evaluate(() => performance.now()));
  }
  const median = times.sort((a, b) => a - b)[ROUNDS >> 1];
  const { dropped, all } = await scroll(page);
  return [
    { name: "from the address to the first books", figure: `${Math.round(median)} ms` },
    { name: "frames dropped while scrolling", figure: `${dropped} of ${all}` },
  ];
}

/** On and on, at a speed at which titles can just be read. */
async function scroll(page) {
  await page.evaluate(() => {
    window.frameTimes = [];
    window.scrollTimes = [];
    const tick = (now) => {
      window.frameTimes.push(now);
      requestAnimationFrame(tick);
    };
    requestAnimationFrame(tick);
    addEventListener("scroll", () => window.scrollTimes.push(performance.now()), { capture: true });
  });
  const session = await page.context().newCDPSession(page);
  const gesture = { x: 200, y: 600, yDistance: -12_000, speed: 1_500, gestureSourceType: "mouse" };
  await session.send("Input.synthesizeScrollGesture", gesture);
  return page.evaluate(() => {
    const hasScrolled = [...document.querySelectorAll("div")].some(({ scrollTop }) => scrollTop > 10_000);
    if (!hasScrolled) throw new Error("The library did not scroll");
    const [start, end] = [window.scrollTimes[0], window.scrollTimes.at(-1)];
    const times = window.frameTimes.filter((time) => time >= start && time <= end);
    const gaps = times.slice(1).map((time, at) => time - times[at]);
    // A browser without a screen has a rate of its own.
    const usual = gaps.toSorted((a, b) => a - b)[gaps.length >> 1];
    const dropped = gaps.reduce((sum, gap) => sum + Math.round(gap / usual) - 1, 0);
    return { dropped, all: gaps.length + dropped };
  });
}
