/*
 * Runs commands under a pretended Node version and checks whether they are refused. A small
 * preloaded script replaces the version number, while the Node that runs the tests executes
 * everything. Each run overwrites that script in one shared folder, which works because runs are
 * synchronous and follow one another.
 */
import { spawnSync } from "node:child_process";
import { rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, expect, it } from "vitest";
import { scripts } from "../package.json";
import { temporaryFolder } from "../test/testHost";

const root = join(import.meta.dirname, "..");
const folder = temporaryFolder();
afterAll(() => rmSync(folder, { recursive: true, force: true }));

/** Runs the words of a command that begins with `node`, as if this were another version of it. */
function run(version: string, words: string) {
  const preload = join(folder, "version.cjs");
  writeFileSync(preload, `Object.defineProperty(process.versions, "node", { value: "${version}" });`);
  // The first word, `node`, gives way to the current program. The preload precedes the command's
  // own `-r`, so the check already sees the pretended version.
  const { status, stderr } = spawnSync(process.execPath, ["-r", preload, ...words.split(" ").slice(1)], {
    cwd: root,
    timeout: 60_000,
    encoding: "utf8",
  });
  return { status, stderr };
}

it.each(["start", "server", "test", "android", "ios", "storage"] as const)(
  "says at `npm run %s` which Node it needs, before it does anything",
  (name) => {
    const stderr = "Veldo Reader needs Node.js 22.18 or newer; this is 22.17.1.\n";
    expect(run("22.17.1", scripts[name])).toEqual({ status: 1, stderr });
  },
);

it("starts on what the README promises, and on Node 20", () => {
  // 22.2.0 would pass if minor versions were compared as text, where "2" sorts after "18".
  const versions = ["12.22.12", "20.18.3", "20.19.0", "21.7.3", "22.2.0", "22.18.0", "24.0.0"];
  const accepted = versions.filter(
    (version) => run(version, "node -r ./scripts/nodeVersion.cjs -p 1").status === 0,
  );
  expect(accepted).toEqual(["20.19.0", "22.18.0", "24.0.0"]);
});
