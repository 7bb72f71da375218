// Makes a checkout ready to run: installs missing packages and rebuilds what is older than its sources. If nothing has
// changed, it only compares file times.

import { spawnSync } from "node:child_process";
import { createHash } from "node:crypto";
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { fileURLToPath } from "node:url";
import { withoutNativeCode } from "./nativePackages.mjs";

const project = dirname(dirname(fileURLToPath(import.meta.url)));
const stamps = join(project, "build", "stamps");

const steps = [
  {
    name: "engine",
    inputs: ["engine", "src/kit/text", "package-lock.json"],
    output: "assets/lib/pavrik.min.txt",
    command: ["npm", "run", "--silent", "build:engine"],
  },
  {
    name: "font-table",
    inputs: ["scripts/build-font-table.mjs", "package-lock.json"],
    output: "assets/lib/font-families.txt",
    command: ["node", "scripts/build-font-table.mjs"],
  },
  {
    name: "host",
    inputs: [
      "host",
      "server",
      "app.config.ts",
      "src/device/deviceError.ts",
      "src/device/host/hostProtocol.ts",
      "src/device/largest.ts",
      "src/device/network/redirects.ts",
      "src/device/storage/changeStore.ts",
      "src/kit/config",
      "src/kit/text",
      "package-lock.json",
    ],
    output: "build/host.js",
    command: ["npm", "run", "--silent", "build:host"],
  },
  {
    name: "server",
    inputs: ["server", "src/kit/config", "app.config.ts", "package-lock.json"],
    output: "build/server.js",
    command: ["npm", "run", "--silent", "build:server"],
  },
  {
    name: "app",
    inputs: [
      "src",
      "engine/protocol.ts",
      "assets",
      "public",
      "app.config.ts",
      "babel.config.js",
      "metro.config.js",
      "package-lock.json",
    ],
    // These environment variables are compiled into the app's script.
    settings: /^(EXPO_PUBLIC_|DISTRIBUTION_CHANNEL$)/,
    output: "dist/index.html",
    command: ["npm", "run", "--silent", "build:app"],
  },
  ...["android", "ios"].map((system) => ({
    name: `${system} project`,
    isForPhones: true,
    inputs: ["app.config.ts", "plugins", "assets/icons", "package-lock.json"],
    settings: /^(DISTRIBUTION_CHANNEL|UPDATE_SERVICE_URL|IOS_\w+|SENTRY_\w+)$/,
    output: "package.json",
    // Expo generates the native project only if it does not exist, so an outdated one is deleted.
    removes: system,
  })),
];

export function installPackages() {
  // npm writes this file at the end of an installation.
  const installed = timeOf("node_modules/.package-lock.json");
  if (installed >= timeOf("package-lock.json") && incompletePackages().length === 0) return;
  console.error("Installing packages, which can take some minutes...");
  // Includes the development dependencies even if NODE_ENV is "production", because the builds need them.
  run(["npm", "ci", "--include=dev", "--no-audit", "--no-fund"]);
  const incomplete = incompletePackages();
  if (incomplete.length === 0) return;
  const names = incomplete.join(", ");
  console.error(
    `Some files of these packages did not arrive: ${names}. Check your connection and start again.`,
  );
  process.exit(1);
}

/** Makes the named builds, by default all that a computer needs, but not those for phones. */
export function prepare(...names) {
  installPackages();
  const isWanted = ({ name, isForPhones }) => (names.length > 0 ? names.includes(name) : !isForPhones);
  for (const step of steps.filter(isWanted)) {
    const stampFile = join(stamps, step.name);
    const before = fingerprint(step.inputs, step.settings);
    const isFresh =
      existsSync(join(project, step.output)) &&
      existsSync(stampFile) &&
      readFileSync(stampFile, "utf8") === before;
    if (isFresh) continue;
    if (step.command) console.error(`Building the ${step.name}...`);
    // Deleted first, because an interrupted build leaves incomplete files.
    rmSync(stampFile, { force: true });
    if (step.command) run(step.command);
    else rmSync(join(project, step.removes), { recursive: true, force: true });
    mkdirSync(stamps, { recursive: true });
    writeFileSync(stampFile, before);
  }
}

/** Arguments of `spawn`. On Windows npm and npx are scripts, which only a shell can start; it takes a single text. */
export function toSpawn([command, ...rest], options) {
  if (process.platform !== "win32") return [command, rest, options];
  const words = [command, ...rest].map((word) => (/[\s&^]/.test(word) ? `"${word}"` : word));
  return [words.join(" "), { ...options, shell: true }];
}

function run([command, ...rest]) {
  const ended = spawnSync(...toSpawn([command, ...rest], { cwd: project, encoding: "utf8" }));
  if (ended.status === 0) return;
  console.error(`${ended.stdout ?? ""}${ended.stderr ?? ""}\nThis step failed: ${command} ${rest.join(" ")}`);
  process.exit(1);
}

function incompletePackages() {
  const lockFile = join(project, "package-lock.json");
  if (!existsSync(lockFile)) return [];
  const { packages } = JSON.parse(readFileSync(lockFile, "utf8"));
  return withoutNativeCode(packages, (folder) => existsSync(join(project, folder)));
}

function timeOf(path) {
  return statSync(join(project, path), { throwIfNoEntry: false })?.mtimeMs ?? 0;
}

/** A hash of the names, sizes and times of all input files, and of the environment variables that affect the build. */
function fingerprint(inputs, settings) {
  const hash = createHash("sha256");
  for (const name of Object.keys(process.env).sort()) {
    if (settings?.test(name)) hash.update(`${name}=${process.env[name]}\n`);
  }
  const add = (path) => {
    const found = statSync(join(project, path), { throwIfNoEntry: false });
    if (!found) return;
    if (found.isDirectory()) {
      for (const name of readdirSync(join(project, path)).sort()) add(join(path, name));
    } else if (!/\.(md|(test|browser)\.tsx?)$/.test(path)) {
      hash.update(`${path} ${found.size} ${Math.round(found.mtimeMs)}\n`);
    }
  };
  for (const input of inputs) add(input);
  return hash.digest("hex");
}
