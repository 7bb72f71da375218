// `npm run android` and `npm run ios`: builds the app with the platform's tools and starts it on a phone, emulator or
// simulator.

import { spawnSync } from "node:child_process";
import { androidTools } from "./androidStudio.mjs";
import { prepare, toSpawn } from "./prepare.mjs";

const [system, ...options] = process.argv.slice(2);
const env = { ...process.env, ...(system === "android" && androidTools()) };

// Without these checks, the build would fail only after some minutes, and without naming the reason.
const trouble = findTrouble();
if (trouble) {
  console.error(trouble);
  process.exit(1);
}

// The first two are bundled with the app.
prepare("engine", "font-table", `${system} project`);
// A debug build loads its JavaScript from this terminal, so the default is a release build.
const [kind, release] = system === "ios" ? ["--configuration", "Release"] : ["--variant", "release"];
const usual = options.includes(kind) ? [] : [kind, release, "--no-bundler"];
const command = ["npx", "expo", `run:${system}`, ...usual, ...options];
const run = spawnSync(...toSpawn(command, { stdio: "inherit", env }));
process.exit(run.status ?? 1);

function findTrouble() {
  if (/\s/.test(process.cwd())) {
    return "The build fails in a folder whose path contains a space. Move the project to another one.";
  }
  const isThere = (program, option = "--version") => spawnSync(program, [option], { env }).status === 0;
  if (system === "android") {
    if (!env.JAVA_HOME && !isThere("java", "-version")) {
      return "Java was not found. Install Android Studio, or name Java's folder in JAVA_HOME.";
    }
    if (!env.ANDROID_HOME) {
      return "Android's SDK was not found. Start Android Studio once to install it, or name its folder in ANDROID_HOME.";
    }
  }
  // The local server's library is compiled with these. For Windows it brings what it needs.
  const tools = system === "ios" ? ["cmake", "pkg-config"] : ["cc", "pkg-config"];
  const missing = process.platform === "win32" ? [] : tools.filter((tool) => !isThere(tool));
  if (missing.length === 0) return undefined;
  const installer = process.platform === "darwin" ? "brew install" : "sudo apt install";
  const packages = missing.map((tool) => (tool === "cc" ? "gcc" : tool)).join(" ");
  return `The build needs ${missing.join(" and ")}: ${installer} ${packages}`;
}
