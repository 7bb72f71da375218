// `npm test`: runs all checks and tests that must pass before a change lands, also on a fresh clone. The last line
// shows the number of tests.

import { spawn, spawnSync } from "node:child_process";
import { once } from "node:events";
import { existsSync, mkdirSync, readFileSync, rmSync } from "node:fs";
import { relative } from "node:path";
import { text } from "node:stream/consumers";
import { isCI, missingPackages } from "./debianPackages.mjs";
import { findChromium } from "./findChromium.mjs";
import { prepare, toSpawn } from "./prepare.mjs";

const failed = [];

const programs = spawn(process.execPath, ["scripts/testPrograms.mjs"], { stdio: "inherit" });
const installed = once(programs, "close");
prepare();
await installed;
if (!findChromium()) {
  console.error(
    "The browser tests need Chromium or Chrome: install one, or name it in the setting CHROMIUM.",
  );
  process.exit(1);
}
const missing = missingPackages();

await Promise.all([
  beside("format, lint and types", ["npm", "run", "--silent", "check"]),
  beside("the builds for phones", [process.execPath, "scripts/build-phones.mjs"]),
]);
const counts = { passed: 0, failed: 0 };
const failures = [];
const report = "build/test-report.json";
const vitest = ["vitest", "run", "--reporter=default", "--reporter=json", `--outputFile.json=${report}`];
runTests("unit and browser tests", vitest);
runTests("engine in the browser", [...vitest, "--config", "engine/vitest.browser.mts"]);
const phones = ["jest", "--config", "test/phones/jest.config.cjs", "--json", `--outputFile=${report}`];
runTests("the app of the phones", phones);

// Repeated at the end, because only the end of a long log may be kept.
for (const failure of failures) console.log(`\n${failure}`);
if (missing.length > 0) console.log(`Skipped: the tests that need Debian's ${missing.join(", ")}`);
if (missing.length > 0 && isCI) failed.push("skipped tests");
if (failed.length > 0) console.log(`Not in order: ${failed.join(", ")}`);
console.log(`${counts.passed} passed, ${counts.failed} failed`);
process.exit(failed.length > 0 ? 1 : 0);

function step(name, command) {
  console.log(`\n— ${name}`);
  const run = spawnSync(...toSpawn(command, { stdio: "inherit" }));
  if (run.status !== 0) failed.push(name);
}

/** Runs a step in parallel with others, and prints its output at the end in one piece. */
async function beside(name, command) {
  const run = spawn(...toSpawn(command, { stdio: ["ignore", "pipe", "pipe"] }));
  const [said, complained, [status]] = await Promise.all([
    text(run.stdout),
    text(run.stderr),
    once(run, "close"),
  ]);
  console.log(`\n— ${name}\n${said}${complained}`);
  if (status !== 0) failed.push(name);
}

function runTests(name, command) {
  mkdirSync("build", { recursive: true });
  rmSync(report, { force: true });
  step(name, ["npx", ...command]);
  if (!existsSync(report)) return;
  const { numPassedTests, numFailedTests, testResults } = JSON.parse(readFileSync(report, "utf8"));
  counts.passed += numPassedTests;
  counts.failed += numFailedTests;
  failures.push(...testResults.flatMap(failuresOf));
}

/**
 * Lists a file's failed tests, including those that passed when repeated, or the reason why the file could not be run.
 */
function failuresOf({ name, message, assertionResults }) {
  const tell = (what, why) => `${what}\n${why.split("\n").slice(0, 8).join("\n")}`;
  const file = relative(".", name);
  const tests = assertionResults
    .filter(({ status, failureMessages }) => status === "failed" || failureMessages.length > 0)
    .map(({ status, fullName, failureMessages }) => {
      const verdict = status === "failed" ? "Failed" : "Passed only at the second try";
      return tell(`${verdict}: ${file} > ${fullName}`, failureMessages.join("\n"));
    });
  return message ? [tell(`Failed: ${file}`, message), ...tests] : tests;
}
