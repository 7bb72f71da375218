// Exports the app with Expo to `dist/`, for the browser. The arguments can name another folder and another platform.
// Expo's own network requests are turned off.

import { spawnSync } from "node:child_process";
import { prepare } from "./prepare.mjs";

// The app includes the engine as an asset.
prepare("engine");
const [folder = "dist", platform = "web"] = process.argv.slice(2);
const env = { ...process.env, EXPO_OFFLINE: "1", EXPO_NO_TELEMETRY: "1", CI: "1" };
const options = { env, stdio: "inherit", shell: process.platform === "win32" };
const run = spawnSync("npx", ["expo", "export", "-p", platform, "--output-dir", folder], options);
process.exit(run.status ?? 1);
