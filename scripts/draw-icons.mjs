// Draws the app icons and the splash image into `assets/icons/`: an open book with a ribbon, in a different style for
// each alternate icon.

import { mkdirSync } from "node:fs";
import { dirname, join } from "node:path";
import { fileURLToPath } from "node:url";
import { chromium } from "playwright-core";
import { findChromium } from "./findChromium.mjs";

/**
 * Goes up from this script to `scripts` and then to the project's root, so the working directory
 * doesn't matter.
 */
const folder = join(dirname(dirname(fileURLToPath(import.meta.url))), "assets", "icons");
const side = 1024;

/**
 * Both pages share the spine at x = 512 and mirror each other: the outer edges at 218 and 806 are
 * each 294 away from it. Move a point of one page only together with its twin.
 */
const leftPage = "M512 770V404C440 336 336 306 218 306V672C336 672 440 702 512 770Z";
const rightPage = "M512 770V404C584 336 688 306 806 306V672C688 672 584 702 512 770Z";
const ribbon = "M620 342L704 316V520L662 486L620 546Z";
const line = (path, color, width) =>
  `<path d="${path}" fill="none" stroke="${color}" stroke-width="${width}" stroke-linecap="round" stroke-linejoin="round"/>`;
/**
 * Each place is `[x, y, radius]` in the units of the 1024 square.
 */
const dots = (color, ...places) =>
  places.map(([x, y, radius]) => `<circle cx="${x}" cy="${y}" r="${radius}" fill="${color}"/>`).join("");

/** The book in flat colours; `edge` draws its outline. */
function book({ left, right, mark, edge }) {
  // Without `edge` the attribute is left out and the shapes have no outline. The ribbon comes last
  // because SVG paints later shapes over earlier ones.
  const outline = edge ? ` stroke="${edge}" stroke-width="26" stroke-linejoin="round"` : "";
  return `<path d="${leftPage}" fill="${left}"${outline}/><path d="${rightPage}" fill="${right}"${outline}/>
    <path d="${ribbon}" fill="${mark}"${outline}/>`;
}

/**
 * Three curves, 80 units apart, that follow the slope of the left page and stay between its edge
 * at 218 and the spine at 512.
 */
const textLines =
  "M290 410C350 414 400 428 440 450M290 490C350 494 400 508 440 530M290 570C350 574 400 588 440 610";

/**
 * Each key becomes a file name. `ground` fills the whole square and `art` lies on it; inside
 * `art`, the order of the joined strings is the order of painting, so the text lines of
 * `nostalgia` must follow the book.
 */
const dresses = {
  icon: { ground: "#d47580", art: book({ left: "#ffffff", right: "#fbe3e6", mark: "#473e43" }) },
  cute: {
    ground: "#ffd977",
    art:
      book({ left: "#ffffff", right: "#fff6dd", mark: "#ff7aa8" }) +
      dots("#473e43", [410, 585, 22], [614, 585, 22]) +
      dots("#ffb3c9", [340, 632, 26], [684, 632, 26]) +
      line("M480 636Q512 676 544 636", "#473e43", 14),
  },
  neon: {
    ground: "#140c30",
    art: line(leftPage, "#22e0ff", 24) + line(rightPage, "#ff3dcb", 24) + line(ribbon, "#f9f871", 18),
  },
  glass: {
    ground: "#7fb8e6",
    art:
      dots("#a9d3f3", [300, 300, 220]) +
      dots("#5d9fd6", [760, 760, 200]) +
      book({ left: "rgba(255,255,255,.72)", right: "rgba(255,255,255,.48)", mark: "rgba(255,255,255,.9)" }),
  },
  nostalgia: {
    ground: "#e2cda2",
    art: book({ left: "#fff8e7", right: "#f6ead0", mark: "#a0522d" }) + line(textLines, "#c9b48a", 16),
  },
  technology: {
    ground: "#0e2a47",
    art:
      book({ left: "#16426e", right: "#1b5289", mark: "#4de3c1" }) +
      line("M300 420H400V520H460M300 560H370V610", "#4de3c1", 14) +
      dots("#4de3c1", [300, 420, 20], [460, 520, 20], [300, 560, 20], [370, 610, 20]),
  },
  cosmic: {
    ground: "#1d1650",
    art:
      dots(
        "#ffffff",
        [170, 220, 12],
        [840, 190, 16],
        [900, 560, 10],
        [130, 780, 14],
        [520, 170, 9],
        [720, 860, 11],
      ) +
      dots("#f4b860", [300, 190, 56]) +
      book({ left: "#8f7bf0", right: "#6a55d8", mark: "#f4b860" }),
  },
  pink: { ground: "#f7a8c4", art: book({ left: "#ffffff", right: "#ffe7f0", mark: "#e0487f" }) },
  vintage: {
    ground: "#5b4636",
    art:
      `<rect x="110" y="110" width="804" height="804" rx="60" fill="none" stroke="#c8a45c" stroke-width="16"/>` +
      book({ left: "#f3e5c8", right: "#e6d3ac", mark: "#8c2f2f" }),
  },
  cartoon: {
    ground: "#4cc3f0",
    art: book({ left: "#ffffff", right: "#fff3b8", mark: "#ff5a4e", edge: "#22223b" }),
  },
};

/**
 * The view box keeps the 1024 units while the width and height follow the page, so the same
 * drawing fills 48 pixels or 1024.
 */
const picture = (content) =>
  `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${side} ${side}" width="100%" height="100%">${content}</svg>`;
const ground = (color) => `<rect width="${side}" height="${side}" fill="${color}"/>`;
/** Android masks adaptive icons to the middle two thirds; a circle fits into every mask. */
const disc = (dress) =>
  `<clipPath id="disc"><circle cx="512" cy="512" r="512"/></clipPath>
   <g transform="translate(200 200) scale(.609)" clip-path="url(#disc)">${ground(dress.ground)}${dress.art}</g>`;

/**
 * Each dress gives two files, such as `neon.png` and `neon-android.png`. The disc of the second
 * spans about 624 units (.609 × 1024), from 200 to 824, and so sits in the middle. The favicon
 * removes this shift and scale by their exact text, which must stay the same as in `disc`; its
 * circle then touches the edges of the square.
 */
const pictures = [
  ...Object.entries(dresses).flatMap(([name, dress]) => [
    { name, size: side, content: ground(dress.ground) + dress.art },
    { name: `${name}-android`, size: side, content: disc(dress) },
  ]),
  { name: "favicon", size: 48, content: disc(dresses.icon).replace("translate(200 200) scale(.609)", "") },
  { name: "splash-dark", size: 400, content: book({ left: "#363636", right: "#5a5a5a", mark: "#d47580" }) },
  { name: "splash-light", size: 400, content: book({ left: "#ffffff", right: "#d9d9d9", mark: "#d47580" }) },
];

mkdirSync(folder, { recursive: true });
const browser = await chromium.launch({ executablePath: findChromium() ?? undefined });
const page = await browser.newPage();
for (const { name, size, content } of pictures) {
  // The screenshot covers the viewport, so this sets the pixel size of the PNG.
  await page.setViewportSize({ width: size, height: size });
  // The body needs a definite height, or the picture's height of 100% would have nothing to refer
  // to.
  await page.setContent(`<style>body { margin: 0; height: 100vh }</style>${picture(content)}`);
  // Keeps the area outside the disc, and around the book on the splash images, transparent instead
  // of white.
  await page.screenshot({ path: join(folder, `${name}.png`), omitBackground: true });
}
await browser.close();
