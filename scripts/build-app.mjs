// Exports the app with Expo to `dist/`, for the browser. The arguments can name another folder and another platform.
// Expo's own network requests are turned off.

import { spawnSync } from "node:child_process";
import { prepare, toSpawn } from "./prepare.mjs";

// The app includes the engine as an asset.
prepare("engine");
const [folder = "dist", platform = "web"] = process.argv.slice(2);
const env = { ...process.env, EXPO_OFFLINE: "1", EXPO_NO_TELEMETRY: "1", CI: "1" };
const command = ["npx", "expo", "export", "-p", platform, "--output-dir", folder];
const run = spawnSync(...toSpawn(command, { env, stdio: "inherit" }));
process.exit(run.status ?? 1);
