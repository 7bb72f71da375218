// `npm run android` and `npm run ios`: builds the app with the system's own tools and starts it on a phone or simulator.

import { spawnSync } from "node:child_process";
import { prepare } from "./prepare.mjs";

const [system, ...options] = process.argv.slice(2);
// Both are shipped in the app.
prepare("engine");
prepare("font-table");
const run = spawnSync("npx", ["expo", `run:${system}`, ...options], {
  stdio: "inherit",
  shell: process.platform === "win32",
});
process.exit(run.status ?? 1);
