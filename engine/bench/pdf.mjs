// Compares this engine with the PDF library's own viewer. Both load the same files by range requests. The time is
// measured from the request for the page until the first page is painted; the memory is that of all browser processes
// after a hundred turns, less that of an empty page.

import { execFileSync } from "node:child_process";
import { readFile } from "node:fs/promises";
import { createRequire } from "node:module";
import { fileURLToPath } from "node:url";
import { build } from "esbuild";
import { chromium } from "playwright-core";
import { findChromium } from "../../scripts/findChromium.mjs";
import { serve } from "./serve.mjs";
import { forEachBook, inTime } from "./timeLimit.mjs";

const require = createRequire(import.meta.url);

/**
 * The generator is TypeScript, so it is bundled in memory and imported from a data address. Each
 * page gets twelve paragraphs cut into lines of exactly 80 characters; an incomplete last line is
 * dropped, and at most 48 lines stay.
 */
export async function makePdfs(paragraph) {
  const { linesAt, makePdf } = await import(
    `data:text/javascript,${encodeURIComponent(await bundle("../test/makePdf.ts", "node"))}`
  );
  const texts = () =>
    linesAt(50, 60, Array.from({ length: 12 }, paragraph).join(" ").match(/.{80}/g).slice(0, 48));
  const pages = (more) => Array.from({ length: 300 }, () => ({ texts: texts(), ...more }));
  return [
    { name: "a PDF of 300 pages of text", bytes: makePdf({ pages: pages() }) },
    { name: "a PDF of 300 pages with pictures", bytes: makePdf({ pages: pages({ picture: 1000 }) }) },
  ];
}

export async function benchPdfs(engine, books, rounds, print) {
  const files = new Map(Object.entries(engine.pages).map(([name, page]) => [`/${name}`, page]));
  files.set("/engine.js", engine.script);
  files.set("/sides.js", await bundle("pdfSides.mjs", "browser"));
  files.set(
    "/theirs.html",
    "<!doctype html><link rel=stylesheet href=pdf_viewer.css><body style='margin:0'>",
  );
  // Both pages get the same script, which tells the sides apart by the page's path.
  for (const name of ["/withdep.html", "/theirs.html"]) {
    files.set(name, `${Buffer.from(files.get(name))}<script type=module src=sides.js></script>`);
  }
  for (const path of [
    "build/pdf.min.mjs",
    "build/pdf.worker.min.mjs",
    "web/pdf_viewer.mjs",
    "web/pdf_viewer.css",
  ]) {
    files.set(`/${path.split("/")[1]}`, await readFile(require.resolve(`pdfjs-dist/legacy/${path}`)));
  }
  const { address, close } = await serve(files);
  try {
    await forEachBook(books, async ({ name, bytes }) => {
      // Each book takes over the same address. The server looks the path up at each request, so
      // pages opened from now on get the new file.
      files.set("/book.pdf", bytes);
      const figures = { ours: { "first page": [] }, theirs: { "first page": [] } };
      // The first pages share one browser, in which the sides alternate. Each side's memory is
      // taken in a browser of its own below, so that neither figure includes what the other side
      // left behind.
      await inBrowser(async (browser) => {
        for (let round = 0; round < rounds; round++) {
          for (const side of round % 2 ? ["theirs", "ours"] : ["ours", "theirs"]) {
            const page = await freshPage(browser);
            figures[side]["first page"].push(await open(page, address, side));
            await page.close();
          }
        }
      });
      for (const side of ["ours", "theirs"]) {
        Object.assign(figures[side], await inBrowser((browser) => leaf(browser, address, side)));
      }
      print(`${name}, file of ${(bytes.length / 1e6).toFixed(1)} MB`, figures);
    });
  } finally {
    close();
  }
}

async function inBrowser(task) {
  const browser = await chromium.launch({ executablePath: findChromium() });
  return task(browser).finally(() => browser.close());
}

const freshPage = (browser) =>
  browser.newPage({ viewport: { width: 400, height: 800 }, deviceScaleFactor: 2 });

/**
 * `opened` resolves with the page's own clock, which starts with the navigation, so nothing is
 * subtracted here. The script that sets it is a module of the page and has run by the time `goto`
 * resolves.
 */
async function open(page, address, side) {
  await page.goto(`${address}/${side === "ours" ? "withdep" : "theirs"}.html`);
  return inTime(page.evaluate(() => window.opened));
}

/**
 * `empty` has to be taken before the page goes anywhere. `turnTo` counts from the start of the
 * book, not from the last call, so in a long book the steps are 20, 40 and 40 further turns.
 */
async function leaf(browser, address, side) {
  const page = await freshPage(browser);
  const empty = await memoryOf(browser, page);
  await open(page, address, side);
  const figures = {};
  for (const turns of [20, 60, 100]) {
    await inTime(page.evaluate((last) => window.side.turnTo(last), turns));
    figures[`MB after ${turns} turns`] = [(await memoryOf(browser, page)) - empty];
  }
  return figures;
}

/**
 * Asks for a garbage collection and gives the memory two seconds to settle, then adds up the
 * resident sizes of the browser's processes. `ps` reports kilobytes: 204800 and 102400 make 300
 * MB.
 */
async function memoryOf(browser, page) {
  await page.requestGC();
  await page.waitForTimeout(2000);
  const { processInfo } = await (await browser.newBrowserCDPSession()).send("SystemInfo.getProcessInfo");
  const sizes = execFileSync("ps", ["-o", "rss=", "-p", processInfo.map(({ id }) => id).join()], {
    encoding: "utf8",
  });
  return sizes.match(/\d+/g).reduce((sum, size) => sum + size / 1024, 0);
}

async function bundle(name, platform) {
  const entryPoints = [fileURLToPath(new URL(name, import.meta.url))];
  const { outputFiles } = await build({ entryPoints, platform, bundle: true, write: false, format: "esm" });
  return outputFiles[0].text;
}
