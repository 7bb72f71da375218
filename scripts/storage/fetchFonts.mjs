// Takes the featured fonts out of packages of the npm registry. The packages are large, so they are no dependencies of
// the project: each is installed aside, emptied and removed. Ubuntu is under the Ubuntu Font Licence, all others under
// the SIL Open Font License; both want their text beside the fonts.

import { spawnSync } from "node:child_process";
import { existsSync, mkdtempSync, readFileSync, rmSync } from "node:fs";
import { createRequire } from "node:module";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { put } from "./put.mjs";

/** Of the packages below `@expo-google-fonts/`. */
const versions = {
  "eb-garamond": "0.4.3",
  inter: "0.4.2",
  lora: "0.4.2",
  montserrat: "0.4.2",
  "noto-sans": "0.4.2",
  "noto-sans-hk": "0.4.3",
  "noto-sans-jp": "0.4.3",
  "noto-sans-kr": "0.4.3",
  "noto-sans-sc": "0.4.3",
  "noto-sans-tc": "0.4.3",
  "noto-serif": "0.4.2",
  "noto-serif-hk": "0.4.3",
  "noto-serif-jp": "0.4.3",
  "noto-serif-kr": "0.4.3",
  "noto-serif-sc": "0.4.3",
  "noto-serif-tc": "0.4.4",
  "open-sans": "0.4.2",
  "playfair-display": "0.4.2",
  poppins: "0.4.1",
  "pt-serif": "0.4.1",
  quicksand: "0.4.1",
  roboto: "0.4.3",
  ubuntu: "0.4.1",
};

const weights = "Thin ExtraLight Light Regular Medium SemiBold Bold ExtraBold Black".split(" ");

/** This package counts the family's three weights as 300, 500 and 700, and has them only as web fonts. */
const wenkaiWeights = { Light: 300, Regular: 500, Medium: 700 };
const woff2Reader = "wawoff2@2.0.1";

/** Where a row's file is found; undefined when no package has it. A variable font's row gets the regular weight. */
function sourceOf({ id, fontName, style }) {
  if (id.startsWith("LXGWWenKai-")) {
    const file = `files/lxgw-wenkai-latin-${wenkaiWeights[style]}-normal.woff2`;
    return { name: "@fontsource/lxgw-wenkai", version: "5.3.0", file, licence: "LICENSE" };
  }
  const slug = fontName.toLowerCase().replaceAll(" ", "-");
  if (!versions[slug]) return undefined;
  const weight = style.replace("Heavy", "Black").replace(/ ?Italic/, "") || "Regular";
  const cut = `${weights.indexOf(weight) + 1}00${weight}${style.endsWith("Italic") ? "_Italic" : ""}`;
  const file = `${cut}/${fontName.replaceAll(" ", "")}_${cut}.ttf`;
  return { name: `@expo-google-fonts/${slug}`, version: versions[slug], file, licence: "LICENSE_FONT" };
}

/** Adds the rows that `folder` lacks. Answers the rows that no package has, and the packages that failed. */
export async function fetchFonts(rows, folder) {
  const lacking = rows.filter(({ url }) => !existsSync(join(folder, url)));
  const wanted = lacking.map((row) => ({ ...row, source: sourceOf(row) }));
  const failed = [];
  for (const name of new Set(wanted.flatMap(({ source }) => source?.name ?? []))) {
    console.log(`Fetching ${name}...`);
    const aside = mkdtempSync(join(tmpdir(), "veldo-fonts-"));
    try {
      await takeOut(
        wanted.filter(({ source }) => source?.name === name),
        aside,
        folder,
      );
    } catch (error) {
      console.error(error.message);
      failed.push(name);
    } finally {
      rmSync(aside, { recursive: true, force: true });
    }
  }
  return { withoutPackage: wanted.filter(({ source }) => !source), failed };
}

/** The rows of one package. */
async function takeOut(rows, aside, folder) {
  const [
    {
      url,
      fontName,
      source: { name, version, file, licence },
    },
  ] = rows;
  const isPacked = file.endsWith(".woff2");
  install(aside, [`${name}@${version}`, ...(isPacked ? [woff2Reader] : [])]);
  const read = (path) => readFileSync(join(aside, "node_modules", name, path));
  const unpack = isPacked ? createRequire(join(aside, "index.js"))("wawoff2").decompress : (bytes) => bytes;
  put(join(folder, dirname(url), `LICENSE-${fontName.replaceAll(" ", "")}.txt`), read(licence));
  for (const row of rows) put(join(folder, row.url), await unpack(read(row.source.file)));
}

function install(folder, packages) {
  put(join(folder, "package.json"), "{}");
  const flags = ["--prefix", ".", "--ignore-scripts", "--no-audit", "--no-fund"];
  const options = { cwd: folder, encoding: "utf8", shell: process.platform === "win32" };
  const ended = spawnSync("npm", ["install", ...flags, ...packages], options);
  if (ended.status !== 0) throw ended.error ?? new Error(ended.stderr);
}
