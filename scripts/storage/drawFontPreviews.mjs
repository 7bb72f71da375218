// Draws the name of each featured font family in its own font into `assets/images/fonts/`. The argument is the folder
// `files/fonts` that `npm run storage` has filled. If a family's file is missing, its name is drawn in a default font.

import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { chromium } from "playwright-core";
import { loadTypeScript } from "../../bench/loadTypeScript.mjs";
import { findChromium } from "../findChromium.mjs";

const [fonts] = process.argv.slice(2);
const project = join(import.meta.dirname, "../..");
const { ChineseFonts, featuredFamilies } = await loadTypeScript(join(import.meta.dirname, "catalogues.ts"));
const chinese = JSON.parse(readFileSync(join(project, "src/locales/zhCN.json"), "utf8"));

const browser = await chromium.launch({ executablePath: findChromium() });
const page = await browser.newPage({ viewport: { width: 840, height: 150 } });
for (const { name, rows } of featuredFamilies()) {
  const own = join(fonts, rows.find(({ style }) => style === "Regular").url);
  const file = existsSync(own) ? own : join(fonts, "Noto_Sans/NotoSansSC-Light.ttf");
  const title = ChineseFonts.includes(rows[0]) && chinese[name] !== name ? `${chinese[name]} ${name}` : name;
  await page.setContent(`<style>
    @font-face { font-family: shown; src: url(data:font/ttf;base64,${readFileSync(file, "base64")}) }
    body { margin: 0; font: ${title === name ? 72 : 56}px/150px shown; color: #222; text-align: center; white-space: nowrap }
  </style>${title}`);
  await page.evaluate(() => document.fonts.load("1em shown"));
  await page.screenshot({ path: join(project, "assets/images/fonts", `${name.replaceAll(" ", "")}.png`) });
}
await browser.close();
