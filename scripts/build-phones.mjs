// Exports the app for Android and iOS, and checks that both bundles contain the reader engine.

import { spawnSync } from "node:child_process";
import { readdirSync, readFileSync } from "node:fs";
import { fileURLToPath } from "node:url";

/**
 * Filled across both systems, so one run reports every absent file.
 */
const missing = [];
for (const system of ["android", "ios"]) {
  const folder = `build/${system}`;
  const exporter = fileURLToPath(new URL("build-app.mjs", import.meta.url));
  // `build-app.mjs` reads its arguments and ends its own process, so each export runs in a process
  // of its own.
  const run = spawnSync(process.execPath, [exporter, folder, system], { stdio: "inherit" });
  if (run.status !== 0) process.exit(run.status ?? 1);
  // Compares whole contents, so the names that the export gives its assets don't matter.
  const shipped = readdirSync(`${folder}/assets`).map((name) => readFileSync(`${folder}/assets/${name}`));
  for (const name of ["pavrik.min.txt", "version.txt", "webroot.zip"]) {
    const file = readFileSync(`assets/lib/${name}`);
    if (!shipped.some((asset) => asset.equals(file))) missing.push(`${name} for ${system}`);
  }
}
if (missing.length > 0) console.error(`Not in the app: ${missing.join(", ")}`);
process.exit(missing.length > 0 ? 1 : 0);
