// Exports the app for the browser, to `dist/` or to the folder that is named. Expo's tool may ask servers of its own;
// nothing here needs them.

import { spawnSync } from "node:child_process";

const folder = process.argv[2] ?? "dist";
const env = { ...process.env, EXPO_OFFLINE: "1", EXPO_NO_TELEMETRY: "1", CI: "1" };
const options = { env, stdio: "inherit", shell: process.platform === "win32" };
const run = spawnSync("npx", ["expo", "export", "-p", "web", "--output-dir", folder], options);
process.exit(run.status ?? 1);
