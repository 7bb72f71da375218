// The command line as a person meets it, in a process of its own.

import { type ChildProcess, execFileSync, spawn } from "node:child_process";
import { once } from "node:events";
import { mkdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { createServer } from "node:net";
import { join } from "node:path";
import { createInterface } from "node:readline";
import { afterAll, beforeAll, expect, it } from "vitest";
import { temporaryFolder } from "../test/testHost";
import { unpackBoot } from "./entrance";

const project = join(import.meta.dirname, "..");
// Beside the usual build, where it finds the same packages.
const program = join(project, "build", `test-${process.pid}`, "host.js");
const folder = temporaryFolder();
const data = join(folder, "data");
const file = join(folder, "file");
const started: ChildProcess[] = [];

beforeAll(() => {
  const options = [
    "--bundle",
    "--platform=node",
    "--external:libsql",
    "--external:ssh2",
    `--outfile=${program}`,
  ];
  execFileSync("npx", ["esbuild", "host/main.ts", ...options, "--log-level=warning"], { cwd: project });
  writeFileSync(file, "a file");
});
afterAll(() => {
  for (const child of started) child.kill();
  rmSync(join(program, ".."), { recursive: true, force: true });
  rmSync(folder, { recursive: true, force: true });
});

/** Starts it and answers the first line that it writes, and how it ended if it did. */
async function start(...options: string[]): Promise<{ line: string; child: ChildProcess }> {
  const child = spawn(process.execPath, [program, "--no-open", ...options], {
    stdio: ["ignore", "pipe", "pipe"],
  });
  started.push(child);
  const lines = [child.stdout, child.stderr].map((stream) => once(createInterface(stream), "line"));
  const [line] = await Promise.race(lines);
  return { line, child };
}

it("says what is wrong and ends", async () => {
  const { line: first } = await start("--port", "0", "--data", data);
  const address = first.split(" ").at(-1) ?? "";
  const damaged = join(folder, "damaged");
  mkdirSync(damaged);
  writeFileSync(join(damaged, "app.db"), "no database".repeat(1_000));
  const other = ["--data", join(folder, "other")];
  const cases: [string[], RegExp][] = [
    [["--prot", "5"], /^Unknown option '--prot'\. Known are --port/],
    [["--port", "many"], /^"many" is not a port/],
    [["--server", "home:3451"], /^"home:3451" is not a server's address/],
    [["--port", ""], /^"" is not a port/],
    [["--port", new URL(address).port, ...other], /^Port \d+ is taken\. Choose another with --port/],
    [["--data", file], /cannot be used: There is a file in its place$/],
    [["--data", join(file, "below")], /cannot be used: There is a file in its place$/],
    [["--port", "0", "--data", damaged], /app\.db is damaged\. Move it away/],
    [["none.epub"], /^There is no file .*none\.epub/],
    [[folder], /^There is no file/],
  ];
  for (const [options, expected] of cases) {
    const { line, child } = await start(...options);
    expect(line, options.join(" ")).toMatch(expected);
    const [code] = child.exitCode === null ? await once(child, "exit") : [child.exitCode];
    expect(code, options.join(" ")).toBe(1);
  }
  expect(readFileSync(join(damaged, "app.db"), "utf8")).toContain("no database");

  // The folder's owner is named instead, and the second start ends in peace.
  const { line, child } = await start("--port", "0", "--data", data);
  expect(line).toBe(first);
  const [code] = child.exitCode === null ? await once(child, "exit") : [child.exitCode];
  expect(code).toBe(0);
});

// Browsers take "localhost" for both.
it.each(["127.0.0.1", "::1"])("takes another port when somebody has the usual one at %s", async (address) => {
  const other = createServer();
  // In use already: all the better. Without such an address nobody can be there.
  const hasAddress = await new Promise((done) => {
    other.on("error", (error) => done("code" in error && error.code === "EADDRINUSE"));
    other.listen(3450, address, () => done(true));
  });
  const { line, child } = await start("--data", join(folder, `usual ${address}`.replaceAll(":", "")));
  expect(line).toMatch(/^Veldo Reader runs at/);
  if (hasAddress) expect(line).not.toContain(":3450");
  child.kill();
  other.close();
});

it("starts an account server for the app, unless it was given one", async () => {
  const serverOf = async (name: string, ...options: string[]) => {
    const { line, child } = await start("--port", "0", "--data", join(folder, name), ...options);
    const { origin, hash } = new URL(line.split(" ").at(-1) ?? "");
    const headers = { "x-veldo-key": hash.slice("#key=".length) };
    const boot = await (await fetch(`${origin}/api/boot`, { method: "POST", headers })).text();
    return { address: unpackBoot(boot).accountServer, child };
  };
  const own = await serverOf("own");
  expect((await fetch(`${own.address}/en/privacy`)).status).toBe(200);

  // A server that was named once is kept, so that nobody is signed out by a shorter command.
  const starts = [
    { options: ["--server", "http://home:3451/"], expected: /^http:\/\/home:3451$/ },
    { options: [], expected: /^http:\/\/home:3451$/ },
    { options: ["--server", "own"], expected: /^http:\/\/127\.0\.0\.1:/ },
    { options: [], expected: /^http:\/\/127\.0\.0\.1:/ },
  ];
  for (const { options, expected } of starts) {
    const { address, child } = await serverOf("given", ...options);
    expect(address, options.join(" ")).toMatch(expected);
    child.kill();
    await once(child, "exit");
  }
});
