// Pages through every book of a folder and compares the text that was on the screen with the book's own; then opens
// damaged copies of them, which must show something or answer one error.
//
//   npm run soak:engine FOLDER [-- --only PATTERN --way NAME --damaged 300 --seed 1 --jobs 3]
//
// Every file below the folder is tried: one that the engine refuses is named, and is no fault.

import { mkdir, readdir, readFile, writeFile } from "node:fs/promises";
import { basename, extname, join, relative } from "node:path";
import { fileURLToPath } from "node:url";
import { parseArgs } from "node:util";
import { chromium } from "playwright-core";
import { findChromium } from "../../scripts/findChromium.mjs";
import { serve } from "../bench/serve.mjs";
import { buildEngine } from "../build.mjs";
import { appSheets } from "./appSheets.mjs";
import { damage, randomFrom } from "./damage.mjs";

const phone = { width: 400, height: 800 };
const ways = {
  // Pages are painted only in this mode, since that takes most of the time.
  single: { window: phone, mode: "single", step: 1, sheets: appSheets({}), isPainting: true },
  back: { window: phone, mode: "single", step: -1, sheets: appSheets({ fontSize: "22", lineHeight: "1.5" }) },
  double: {
    window: { width: 1280, height: 800 },
    mode: "double",
    step: 1,
    sheets: appSheets({ fontSize: "20" }),
  },
  scroll: { window: phone, mode: "scroll", step: 1, sheets: appSheets({}) },
};
/** A page without any message for this time hangs. The engine's own time limit for opening a book is shorter. */
const patience = 75_000;

const text = (fallback) => ({ type: "string", default: fallback });
const { values, positionals } = parseArgs({
  allowPositionals: true,
  options: { only: text(""), way: text(""), damaged: text("300"), seed: text("1"), jobs: text("3") },
});
const [folder] = positionals;
if (!folder) throw new Error("Name a folder with books");

const paths = (await readdir(folder, { recursive: true, withFileTypes: true }))
  .filter((entry) => entry.isFile())
  .map((entry) => relative(folder, join(entry.parentPath, entry.name)))
  .filter((path) => new RegExp(values.only).test(path))
  .sort();

const engine = await buildEngine({
  minify: false,
  entry: fileURLToPath(new URL("inPage.mjs", import.meta.url)),
});
const files = new Map(Object.entries(engine.pages).map(([name, page]) => [`/${name}`, page]));
files.set("/engine.js", engine.script);
const { address, close } = await serve(files);
const browser = await chromium.launch({
  executablePath: findChromium(),
  // With software rendering, canvas operations queue up in the GPU process until the page stands still for minutes.
  args: ["--disable-gpu", "--disable-accelerated-2d-canvas"],
});
let faults = 0;
let staged = 0;
/** Tabs for reuse: opening a new one takes longer than reading most books. */
const idle = [];

try {
  const opened = [];
  await inTurn(paths, async (path) => {
    const book = { name: path, bytes: await readFile(join(folder, path)) };
    const { refused, fault } = await inPage(book, phone, "takeIn");
    if (refused || fault) return tell(path, fault ? [fault] : [], `refused: ${refused}`);
    opened.push(book);
    for (const [name, way] of Object.entries(ways).filter(([name]) => new RegExp(values.way).test(name))) {
      const result = await inPage(book, way.window, "pageThrough", way);
      const summary = result.refused
        ? `refused: ${result.refused}`
        : `${result.pages} pages, ${result.seen} characters seen, ${result.hidden} hidden by the book`;
      tell(`${path}, ${name}`, result.fault ? [result.fault] : (result.faults ?? []), summary);
    }
  });
  await tryDamaged(opened.sort((a, b) => (a.name < b.name ? -1 : 1)));
} finally {
  await browser.close();
  close();
}
console.log(faults ? `\n${faults} faults` : "\nNothing was lost, and nothing hung.");
process.exitCode = faults ? 1 : 0;

async function tryDamaged(books) {
  const count = books.length ? Number(values.damaged) : 0;
  let refused = 0;
  let failed = 0;
  await inTurn([...Array(count).keys()], async (number) => {
    const random = randomFrom(Number(values.seed) * 100_003 + number);
    const whole = books[random(books.length)];
    const { bytes, how } = damage(whole.bytes, random);
    const way = Object.values(ways)[random(4)];
    const result = await inPage({ name: whole.name, bytes }, way.window, "leaf", way);
    if (result.refused) refused++;
    if (number % 25 === 24) console.log(`      damaged copy ${number + 1} of ${count}`);
    if (!result.fault) return;
    failed++;
    const kept = join("build", "soak", `${values.seed}-${number}-${basename(whole.name)}`);
    await mkdir(join(kept, ".."), { recursive: true });
    await writeFile(kept, bytes);
    tell(`${kept} (${how}; ${way.mode})`, [result.fault]);
  });
  console.log(
    `${count} damaged copies: ${count - refused - failed} shown, ${refused} refused, ${failed} failed`,
  );
}

function tell(name, found, summary) {
  faults += found.length;
  if (!found.length) console.log(`ok    ${name}: ${summary}`);
  else console.log(`FAULT ${name}: ${found.length}${["", ...found.slice(0, 6)].join("\n        ")}`);
}

async function inTurn(items, work) {
  const waiting = [...items];
  const job = async () => {
    while (waiting.length) await work(waiting.shift());
  };
  await Promise.all(Array.from({ length: Number(values.jobs) }, job));
}

/** Runs a task of `inPage.mjs` on a book in a fresh page. The page is abandoned if it stops responding. */
async function inPage({ name, bytes }, viewport, task, way) {
  const path = `/${staged++}${extname(name)}`;
  files.set(path, bytes);
  const page = idle.pop() ?? (await browser.newPage());
  let timer;
  try {
    await page.setViewportSize(viewport);
    await page.goto(`${address}/nodep.html`, { timeout: patience });
    await page.addScriptTag({ url: `${address}/engine.js` });
    const result = await new Promise((resolve, reject) => {
      timer = setTimeout(() => reject(new Error("It hangs")), patience);
      page.on("console", (line) => line.text() === "alive" && timer.refresh());
      page
        .evaluate(([name, ...list]) => window.soak[name](...list), [task, address + path, way])
        .then(resolve, reject);
    });
    idle.push(page.removeAllListeners("console"));
    return result;
  } catch (error) {
    await page.close();
    return { fault: error.message.split("\n")[0] };
  } finally {
    clearTimeout(timer);
    files.delete(path);
  }
}
