// What another account of this computer has put into the shared folder for temporary files before the app is built.

import { execFile } from "node:child_process";
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { promisify } from "node:util";
import { afterAll, expect, it } from "vitest";
import { temporaryFolder } from "../test/testHost";

const root = join(import.meta.dirname, "..");
const shared = temporaryFolder();
mkdirSync(join(root, "build"), { recursive: true });
/** Metro only bundles what lies in the project. */
const folder = mkdtempSync(join(root, "build", "cache-test-"));
const [entry, output] = [join(folder, "entry.js"), join(folder, "output.js")];
afterAll(() => {
  for (const made of [shared, folder]) rmSync(made, { recursive: true, force: true });
});

/** Answers the word that `entry` has become. */
async function build(): Promise<string | undefined> {
  const options = { platform: "android", dev: "false", minify: "false", bytecode: "false" };
  const files = { "entry-file": entry, "bundle-output": output };
  const words = Object.entries({ ...options, ...files }).flatMap(([name, value]) => [`--${name}`, value]);
  const env = {
    ...process.env,
    TMPDIR: shared,
    TEMP: shared,
    EXPO_OFFLINE: "1",
    EXPO_NO_TELEMETRY: "1",
    CI: "1",
  };
  const shell = process.platform === "win32";
  await promisify(execFile)("npx", ["expo", "export:embed", ...words], { cwd: root, env, shell });
  return /globalThis\.word = "(.*?)"/.exec(readFileSync(output, "utf8"))?.[1];
}

it("builds no script of a stranger into the app, and needs no folder of his", async () => {
  writeFileSync(entry, 'globalThis.word = "own word";');
  expect(await build()).toBe("own word");

  // He learns the names of the files from a build of his own.
  for (const file of readdirSync(shared, { recursive: true, withFileTypes: true })) {
    if (!file.isFile()) continue;
    const path = join(file.parentPath, file.name);
    writeFileSync(path, readFileSync(path, "latin1").replaceAll("own word", "stranger"), "latin1");
  }
  expect(await build()).toBe("own word");

  // As good as a folder that is closed to others, which root could open.
  rmSync(join(shared, "metro-cache"), { recursive: true, force: true });
  writeFileSync(join(shared, "metro-cache"), "");
  writeFileSync(entry, 'globalThis.word = "next word";');
  expect(await build()).toBe("next word");
}, 600_000);
