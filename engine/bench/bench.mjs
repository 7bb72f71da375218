// Opens the same books in this engine and in the parser library's own view, side by side in one run.
//
//   npm run bench:engine [-- --slow 4 --rounds 5 --first] [book.epub, book.pdf or a folder ...]
//
// Every time ends when the new page is laid out. The library waits 100 ms after each turn; that is
// not counted. The best of some rounds is printed: it says most on a machine that does other things.
// `--slow` slows the processor as many times, for a feeling of phones; `--first` measures the first
// page alone. Two outsize books are opened in this engine alone.

import { readdir, readFile, stat } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import { fileURLToPath } from "node:url";
import { parseArgs } from "node:util";
import { build } from "esbuild";
import { strToU8, zipSync } from "fflate";
import { chromium } from "playwright-core";
import { findChromium } from "../../scripts/findChromium.mjs";
import { buildEngine } from "../build.mjs";
import { benchPdfs, makePdfs } from "./pdf.mjs";
import { serve } from "./serve.mjs";
import { forEachBook, inTime } from "./timeLimit.mjs";

const here = dirname(fileURLToPath(import.meta.url));
const css = "p{line-height:1.5}";

const { values, positionals } = parseArgs({
  allowPositionals: true,
  options: { slow: { type: "string" }, rounds: { type: "string" }, first: { type: "boolean" } },
});
/**
 * A factor of 1 or less leaves the processor alone, since `inFreshPage` throttles only above 1.
 */
const slow = Number(values.slow ?? 1);
const rounds = Number(values.rounds ?? 5);
const args = (await Promise.all(positionals.map(booksAt))).flat();
/** For each book, how many times faster its first page appeared. */
const firstPages = [];

const files = new Map();
const named = await Promise.all(
  args.map(async (path) => ({ name: basename(path), bytes: await readFile(path) })),
);
const isPdf = ({ name }) => /\.pdf$/i.test(name);
const books = args.length
  ? named.filter((book) => !isPdf(book))
  : [
      { name: "a novel of 80 chapters", bytes: makeBook(80, 90) },
      { name: "one chapter of 3 MB", bytes: makeBook(1, 7000) },
      { name: "a book of 2,000 chapters", bytes: makeBook(2000, 20), isOursOnly: true },
      { name: "a TXT of 20 MB", bytes: makeText(530, 90), isOursOnly: true, extension: "txt" },
    ];
/**
 * The index keeps the addresses apart even if two books have the same file name. The extension
 * matters: `ours.mjs` derives the format from it, so the fourth generated book is served as
 * `/book3.txt` and opened as "TXT".
 */
const pathOf = (book) => `/book${books.indexOf(book)}.${book.extension ?? "epub"}`;
for (const book of books) files.set(pathOf(book), book.bytes);

const engine = await buildEngine();
for (const [name, page] of Object.entries(engine.pages)) files.set(`/${name}`, page);
files.set("/engine.js", engine.script);
files.set("/ours.js", await bundle("ours.mjs"));
files.set("/theirs.js", await bundle("theirs.mjs"));
files.set(
  "/theirs.html",
  "<!doctype html><meta name=viewport content='width=device-width'><body style='margin:20px'>",
);

const { address, close } = await serve(files);
const browser = await chromium.launch({ executablePath: findChromium() });

try {
  await forEachBook(books, async (book) => {
    const times = { ours: {}, theirs: {} };
    const sides = book.isOursOnly ? ["ours"] : ["ours", "theirs"];
    for (let round = 0; round < rounds; round++) {
      // Every second round starts with the other side, so that neither has the gain or the cost of
      // going first each time. `toReversed` returns a copy and leaves `sides` in order for the
      // next round.
      for (const side of round % 2 ? sides.toReversed() : sides) {
        // Round 0 alone asks for the search, so its list holds one time while the others grow with
        // the rounds.
        for (const [what, time] of Object.entries(await measure(side, address + pathOf(book), round === 0))) {
          times[side][what] ??= [];
          times[side][what].push(time);
        }
      }
    }
    print(`${book.name}, file of ${(book.bytes.length / 1e6).toFixed(1)} MB`, times);
  });
  if (args.length && firstPages.length > 2) {
    // Half the last index finds the middle of the sorted ratios: 4 books give 1.5, so entries 1
    // and 2 are averaged; 5 books give 2, so entry 2 is taken twice.
    const middle = (firstPages.sort((a, b) => a - b).length - 1) / 2;
    const median = (firstPages[Math.floor(middle)] + firstPages[Math.ceil(middle)]) / 2;
    console.log(
      `\nThe first page, in the median of ${firstPages.length} books: ${median.toFixed(1)} times as fast`,
    );
  }
} finally {
  await browser.close();
  close();
}
// The first browser and server are closed by now, and the PDFs get their own. The new writer
// starts from the fixed seed, so the generated PDFs do not depend on how much text the books above
// used up.
await benchPdfs(
  engine,
  args.length ? named.filter(isPdf) : await makePdfs(makeWriter().paragraph),
  rounds,
  print,
);

/**
 * A folder contributes the names directly in it that end in ".epub"; a PDF has to be named itself.
 * A path that does not exist rejects here and ends the run before the engine is built.
 */
async function booksAt(path) {
  if (!(await stat(path)).isDirectory()) return [path];
  return (await readdir(path)).filter((name) => name.endsWith(".epub")).map((name) => join(path, name));
}

/** The search takes long enough to be measured only once. */
async function measure(side, url, isSearching) {
  if (values.first) return { "first page": await inFreshPage(side, "openAt", [url, css]) };
  // `middle` comes back from one page and goes into a fresh one, so that opening there gains
  // nothing from a book that is already laid out. Its form is the side's own: a location object
  // for ours, a CFI for theirs.
  const { times, middle } = await inFreshPage(side, "bench", [url, css, isSearching]);
  return { ...times, "opening at the middle": await inFreshPage(side, "openAt", [url, css, middle]) };
}

async function inFreshPage(side, task, values) {
  const page = await browser.newPage({ viewport: { width: 400, height: 800 } });
  try {
    await page.goto(`${address}/${side === "ours" ? "nodep" : "theirs"}.html`);
    // `ours.js` must run before the engine because it sets `window.ReactNativeWebView`, through
    // which it hears the engine's messages.
    if (side === "ours") await page.addScriptTag({ url: `${address}/ours.js` });
    await page.addScriptTag({ url: `${address}/${side === "ours" ? "engine" : "theirs"}.js` });
    // Set after the scripts have loaded, so that the task is slowed and their loading is not. Each
    // new page needs its own setting.
    if (slow > 1) {
      const session = await page.context().newCDPSession(page);
      await session.send("Emulation.setCPUThrottlingRate", { rate: slow });
    }
    // The task returns a promise, which `evaluate` waits for. If `inTime` gives up first, closing
    // the page ends the work left in it.
    return await inTime(page.evaluate(([name, list]) => window[name](...list), [task, values]));
  } finally {
    await page.close();
  }
}

/**
 * `benchPdfs` prints through this too. Each figure is a list of which the smallest counts, for
 * memory as for time. The rows follow the names in `ours`; a figure that `theirs` lacks is shown
 * as "-" and has no ratio.
 */
function print(name, { ours, theirs }) {
  const best = (list) => (list ? Math.min(...list) : undefined);
  console.log(`\n${name}${slow > 1 ? `, processor slowed ${slow} times` : ""} (ms: ours, theirs)`);
  for (const what of Object.keys(ours)) {
    const [own, other] = [best(ours[what]), best(theirs[what])];
    const cells = [own, other].map((time) => (time?.toFixed(1) ?? "-").padStart(9));
    const ratio =
      other === undefined
        ? ""
        : `   ${(other / own).toFixed(1)} times as ${what.startsWith("MB") ? "small" : "fast"}`;
    // The ratios of PDFs arrive after the median has been printed, so it covers the other books.
    if (other && what === "first page") firstPages.push(other / own);
    console.log(`  ${what.padEnd(24)}${cells.join("")}${ratio}`);
  }
}

async function bundle(name) {
  const result = await build({
    entryPoints: [join(here, name)],
    bundle: true,
    write: false,
    format: "iife",
    logLevel: "error",
  });
  return result.outputFiles[0].text;
}

/** Generates random words and paragraphs, the same ones in every run. */
function makeWriter() {
  // The product stays below 2^53, so the remainder is exact. The first call turns 7 into 337897,
  // and `random(4)` gives 1: the first word has three syllables. Every call moves the shared seed,
  // so an added or reordered call changes all the text after it.
  let seed = 7;
  const random = (below) => {
    seed = (seed * 48271) % 2147483647;
    return seed % below;
  };
  const words = Array.from({ length: 4000 }, () =>
    Array.from({ length: 2 + random(4) }, () => "bcdfglmnprstv"[random(13)] + "aeiou"[random(5)]).join(""),
  );
  const sentence = () => `${Array.from({ length: 6 + random(12) }, () => words[random(4000)]).join(" ")}. `;
  // About one paragraph in sixty gets the word that both sides search for. The generated words
  // contain no "h", so it cannot arise by chance.
  const rare = () => (random(60) ? "" : "Then came the elephant. ");
  return {
    word: () => words[random(4000)],
    paragraph: () => Array.from({ length: 2 + random(6) }, sentence).join("") + rare(),
  };
}

function makeText(chapters, paragraphs) {
  const { paragraph } = makeWriter();
  const chapter = (_, i) =>
    [`Chapter ${i + 1}`, ...Array.from({ length: paragraphs }, paragraph)].join("\n\n");
  return strToU8(Array.from({ length: chapters }, chapter).join("\n\n"));
}

function makeBook(chapters, paragraphs) {
  const { word, paragraph } = makeWriter();
  const entries = {
    mimetype: strToU8("application/epub+zip"),
    "META-INF/container.xml": strToU8(
      '<container xmlns="urn:oasis:names:tc:opendocument:xmlns:container" version="1.0"><rootfiles><rootfile full-path="book.opf" media-type="application/oebps-package+xml"/></rootfiles></container>',
    ),
  };
  // Each name serves as file name, manifest id, spine reference and link in the contents, so these
  // must stay the same.
  const names = Array.from({ length: chapters }, (_, i) => `c${i}.xhtml`);
  for (const name of names) {
    const text = Array.from({ length: paragraphs }, () => `<p>${paragraph()}</p>\n`).join("");
    entries[name] = strToU8(
      `<html xmlns="http://www.w3.org/1999/xhtml"><head><title>t</title></head><body><h1>${word()}</h1>${text}</body></html>`,
    );
  }
  entries["nav.xhtml"] = strToU8(
    `<html xmlns="http://www.w3.org/1999/xhtml" xmlns:epub="http://www.idpf.org/2007/ops"><body><nav epub:type="toc"><ol>${names.map((name) => `<li><a href="${name}">${name}</a></li>`).join("")}</ol></nav></body></html>`,
  );
  entries["book.opf"] = strToU8(
    `<package xmlns="http://www.idpf.org/2007/opf" version="3.0" unique-identifier="i"><metadata xmlns:dc="http://purl.org/dc/elements/1.1/"><dc:identifier id="i">x</dc:identifier><dc:title>t</dc:title><dc:language>en</dc:language></metadata><manifest><item id="nav" href="nav.xhtml" media-type="application/xhtml+xml" properties="nav"/>${names.map((name) => `<item id="${name}" href="${name}" media-type="application/xhtml+xml"/>`).join("")}</manifest><spine>${names.map((name) => `<itemref idref="${name}"/>`).join("")}</spine></package>`,
  );
  return zipSync(entries);
}
