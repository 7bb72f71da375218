// Exports the app for the browser. Expo's tool may ask servers of its own; nothing here needs them.

import { spawnSync } from "node:child_process";

const env = { ...process.env, EXPO_OFFLINE: "1", EXPO_NO_TELEMETRY: "1", CI: "1" };
const run = spawnSync("npx", ["expo", "export", "-p", "web"], {
  env,
  stdio: "inherit",
  shell: process.platform === "win32",
});
process.exit(run.status ?? 1);
