// Generates the table of web font families for the "Add font" screen. The package with the data is 12 MB; the table is
// about 150 KB.

import { mkdirSync, writeFileSync } from "node:fs";
import { createRequire } from "node:module";

const leading = [
  "Roboto",
  "Open Sans",
  "Noto Sans JP",
  "Montserrat",
  "Poppins",
  "Lato",
  "Inter",
  "Material Icons",
  "Roboto Condensed",
  "Roboto Mono",
  "Oswald",
  "Noto Sans",
];
const rank = ({ family }) => (leading.includes(family) ? leading.indexOf(family) : leading.length);

const table = createRequire(import.meta.url)("google-fonts-complete/api-response.json")
  .map(({ family, subsets, category }) => ({ family, subsets: [...subsets].sort(), category }))
  .sort((a, b) => rank(a) - rank(b));

const folder = new URL("../assets/lib/", import.meta.url);
mkdirSync(folder, { recursive: true });
writeFileSync(new URL("font-families.txt", folder), JSON.stringify(table));
