// Checks all source files against the rules in `houseRules.mjs`.

import { readdirSync, readFileSync } from "node:fs";
import { findViolations } from "./houseRules.mjs";

const below = (folder) =>
  readdirSync(folder, { recursive: true }).map((name) => `${folder}/${name.replaceAll("\\", "/")}`);
const files = ["index.ts", ...below("src"), ...below("engine")].filter((name) => /\.tsx?$/.test(name));

const found = files.flatMap((file) =>
  findViolations(file, readFileSync(file, "utf8")).map((violation) => `${file} ${violation}`),
);

// On macOS and Windows, file names that differ only in case are the same file.
const modules = new Map();
for (const file of files) {
  const name = file.replace(/\.tsx?$/, "").toLowerCase();
  if (modules.has(name)) found.push(`${file} differs from ${modules.get(name)} only in case or extension`);
  modules.set(name, file);
}

for (const line of found) console.error(line);
process.exit(found.length > 0 ? 1 : 0);
