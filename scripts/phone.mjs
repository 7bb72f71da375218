// `npm run android` and `npm run ios`: builds the app with the system's own tools and starts it on a phone or simulator.

import { spawnSync } from "node:child_process";
import { prepare } from "./prepare.mjs";

const [system, ...options] = process.argv.slice(2);
const shell = process.platform === "win32";

// The local server is compiled with these. Xcode would miss them only in the middle of its build.
const tools = system === "ios" ? ["cmake", "pkg-config"] : [];
const missing = tools.filter((tool) => spawnSync(tool, ["--version"]).status !== 0);
if (missing.length > 0) {
  console.error(`The build needs ${missing.join(" and ")}: brew install ${missing.join(" ")}`);
  process.exit(1);
}

// Both are shipped in the app.
prepare("engine");
prepare("font-table");
prepare(`${system} project`);
// The developers' kind of build lives only beside this terminal.
const [kind, release] = system === "ios" ? ["--configuration", "Release"] : ["--variant", "release"];
const usual = options.includes(kind) ? [] : [kind, release, "--no-bundler"];
const run = spawnSync("npx", ["expo", `run:${system}`, ...usual, ...options], { stdio: "inherit", shell });
process.exit(run.status ?? 1);
