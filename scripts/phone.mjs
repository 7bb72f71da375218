// `npm run android` and `npm run ios`: builds the app with the platform's tools and starts it on a phone, emulator or
// simulator.

import { spawnSync } from "node:child_process";
import { prepare, toSpawn } from "./prepare.mjs";

const [system, ...options] = process.argv.slice(2);

// The local server's library is compiled with these tools. Without this check, Xcode would fail only in the middle of
// the build.
const tools = system === "ios" ? ["cmake", "pkg-config"] : [];
const missing = tools.filter((tool) => spawnSync(tool, ["--version"]).status !== 0);
if (missing.length > 0) {
  console.error(`The build needs ${missing.join(" and ")}: brew install ${missing.join(" ")}`);
  process.exit(1);
}

// Both are bundled with the app.
prepare("engine");
prepare("font-table");
prepare(`${system} project`);
// A debug build loads its JavaScript from this terminal, so the default is a release build.
const [kind, release] = system === "ios" ? ["--configuration", "Release"] : ["--variant", "release"];
const usual = options.includes(kind) ? [] : [kind, release, "--no-bundler"];
const command = ["npx", "expo", `run:${system}`, ...usual, ...options];
const run = spawnSync(...toSpawn(command, { stdio: "inherit" }));
process.exit(run.status ?? 1);
