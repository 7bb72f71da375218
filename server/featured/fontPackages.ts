// Takes featured fonts out of packages of the npm registry. The packages are large, so they are no dependencies of the
// project: each is installed aside, emptied and removed. Ubuntu is under the Ubuntu Font Licence, all others under the
// SIL Open Font License; both want their text beside the fonts.

import { exec } from "node:child_process";
import { mkdtemp, readFile, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { promisify } from "node:util";
import { decompress } from "wawoff2";
import type { FeaturedFontEntry } from "../../src/kit/config/fonts/featuredFonts";
import { put } from "./put";

/** Of the packages below `@expo-google-fonts/`. */
const versions: Readonly<Record<string, string>> = {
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
const wenkaiWeights: Readonly<Record<string, number>> = { Light: 300, Regular: 500, Medium: 700 };

interface FontSource {
  /** A package, its version, and two files of it. */
  name: string;
  version: string;
  file: string;
  licence: string;
}

/** Undefined when no package has the font. Of a variable one, its regular weight is taken. */
export function sourceOf({ id, fontName, style }: FeaturedFontEntry): FontSource | undefined {
  if (id.startsWith("LXGWWenKai-")) {
    const file = `files/lxgw-wenkai-latin-${wenkaiWeights[style]}-normal.woff2`;
    return { name: "@fontsource/lxgw-wenkai", version: "5.3.0", file, licence: "LICENSE" };
  }
  const slug = fontName.toLowerCase().replaceAll(" ", "-");
  const version = versions[slug];
  if (!version) return undefined;
  const weight = style.replace("Heavy", "Black").replace(/ ?Italic/, "") || "Regular";
  const cut = `${weights.indexOf(weight) + 1}00${weight}${style.endsWith("Italic") ? "_Italic" : ""}`;
  const file = `${cut}/${fontName.replaceAll(" ", "")}_${cut}.ttf`;
  return { name: `@expo-google-fonts/${slug}`, version, file, licence: "LICENSE_FONT" };
}

const run = promisify(exec);
const install = "npm install --prefix . --ignore-scripts --no-audit --no-fund";

/** Writes the files of fonts that come from one package into `folder`. Rejects without a network. */
export async function takeOutFonts(rows: readonly FeaturedFontEntry[], folder: string): Promise<void> {
  const found = rows.flatMap((row) => ({ row, source: sourceOf(row) }));
  const aside = await mkdtemp(join(tmpdir(), "veldo-fonts-"));
  try {
    await writeFile(join(aside, "package.json"), "{}");
    const [first] = found;
    if (!first?.source) return;
    const { name, version, licence } = first.source;
    await run(`${install} ${name}@${version}`, { cwd: aside });
    const read = (file: string) => readFile(join(aside, "node_modules", name, file));
    const { url, fontName } = first.row;
    const licencePath = join(dirname(url), `LICENSE-${fontName.replaceAll(" ", "")}.txt`);
    await put(join(folder, licencePath), await read(licence));
    for (const { row, source } of found) {
      if (!source) continue;
      const bytes = await read(source.file);
      await put(join(folder, row.url), source.file.endsWith(".woff2") ? await decompress(bytes) : bytes);
    }
  } finally {
    await rm(aside, { recursive: true, force: true });
  }
}
