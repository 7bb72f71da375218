// The command line as a person meets it, in a process of its own.

import { once } from "node:events";
import { existsSync, mkdirSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs";
import { createServer } from "node:net";
import { platform } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, it } from "vitest";
import { buildProgram } from "../test/program";
import { hasIPv6, temporaryFolder } from "../test/testHost";
import { unpackBoot } from "./entrance";

/**
 * Built once, since every test here starts the same program, most of them several times.
 */
const program = buildProgram();
const folder = temporaryFolder();
const data = join(folder, "data");
const file = join(folder, "file");
/**
 * Without a browser. The test that wants one calls `program.start` itself.
 */
const start = (...options: string[]) => program.start(["--no-open", ...options]);

beforeAll(() => writeFileSync(file, "a file"));
afterAll(() => {
  // The programs have to end before the folder goes, because they may still use their data in it.
  program.end();
  rmSync(folder, { recursive: true, force: true });
});

it("says what is wrong and ends", async () => {
  // Keeps running through the whole test: its port is the taken one below, and its data folder the
  // one that the last start finds in use.
  const { line: first } = await start("--port", "0", "--data", data);
  const address = first.split(" ").at(-1) ?? "";
  const damaged = join(folder, "damaged");
  mkdirSync(damaged);
  writeFileSync(join(damaged, "app.db"), "no database".repeat(1_000));
  const other = ["--data", join(folder, "other")];
  // The taken port is asked for with another data folder, since a second start in the same folder
  // ends in peace. The pattern for `~/none.epub` allows no tilde, so the message must name the
  // full path. The last case names a folder, which does not count as a file.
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
    [["~/none.epub"], /^There is no file (?!.*~)/],
    [[folder], /^There is no file/],
  ];
  for (const [options, expected] of cases) {
    const { line, child } = await start(...options);
    expect(line, options.join(" ")).toMatch(expected);
    // A program that has ended already sends no second "exit", and waiting for it would never end.
    const [code] = child.exitCode === null ? await once(child, "exit") : [child.exitCode];
    expect(code, options.join(" ")).toBe(1);
  }
  // The damaged file is still as it was: the program only complains and leaves the moving to its
  // owner.
  expect(readFileSync(join(damaged, "app.db"), "utf8")).toContain("no database");

  // The folder's owner is named instead, and the second start ends in peace.
  const { line, child } = await start("--port", "0", "--data", data);
  expect(line).toBe(first);
  const [code] = child.exitCode === null ? await once(child, "exit") : [child.exitCode];
  expect(code).toBe(0);
});

it.runIf(platform() === "linux")(
  "opens the browser by a file that others cannot read, and that goes",
  async () => {
    const [home, tools] = [join(folder, "home"), join(folder, "tools")];
    for (const each of [home, tools]) mkdirSync(each);
    const told = join(folder, "told");
    // Stands in for the system's opener and writes down the argument that it gets. It must be
    // executable, and `tools` comes first in PATH so that it is found before a real one.
    writeFileSync(join(tools, "xdg-open"), `#!/bin/sh\necho "$1" > ${told}`, { mode: 0o700 });
    const env = { ...process.env, CI: "", DISPLAY: ":9", HOME: home, PATH: `${tools}:${process.env.PATH}` };
    // The data folder is hidden, so the file for the browser cannot simply lie there: it is
    // expected right in the home folder, under a name without a leading dot.
    const { line } = await program.start(["--data", join(home, ".hidden")], env);
    // The shell creates the file before `echo` fills it. The line's end shows that the whole path
    // is there.
    await expect.poll(() => existsSync(told) && readFileSync(told, "utf8")).toContain("\n");
    const door = readFileSync(told, "utf8").trim();
    // Browsers from the snap store see nothing else.
    expect(door).toMatch(new RegExp(`^${home}/[^./][^/]*\\.html$`));
    // The mask drops the bits for the kind of file; what remains lets the owner read and write,
    // and others nothing.
    expect(statSync(door).mode & 0o777).toBe(0o600);
    const [entrance = ""] = /http:[^"]+/.exec(readFileSync(door, "utf8")) ?? [];
    expect(line).toContain(entrance);
    const { origin, hash } = new URL(entrance);
    const headers = { "x-veldo-key": hash.slice("#key=".length) };
    expect((await fetch(`${origin}/api/boot`, { method: "POST", headers })).status).toBe(200);
    // Looked at once, without polling: the file must be gone by the time the first request with
    // its key is answered.
    expect(existsSync(door)).toBe(false);
  },
);

/** Loaded first by the program: its system has no IPv6 until `file` is there. */
const withoutIPv6 = (file: string) => `
  const { existsSync } = require("node:fs");
  const { Server } = require("node:net");
  const { listen } = Server.prototype;
  Server.prototype.listen = function (options, ...rest) {
    if (!options.host?.includes(":") || existsSync(${JSON.stringify(file)})) return listen.call(this, options, ...rest);
    process.nextTick(() => this.emit("error", Object.assign(new Error(), { code: "EAFNOSUPPORT" })));
    return this;
  };`;

it.runIf(hasIPv6)("ends when a stranger gets what the browser sends to it", async () => {
  // `switched` is made later, and its mere existence gives the program its IPv6 back.
  const [preload, switched] = [join(folder, "withoutIPv6.cjs"), join(folder, "switched")];
  const options = ["--port", "0", "--data", join(folder, "left")];
  writeFileSync(preload, withoutIPv6(switched));
  // Node reads this variable at its start and loads the script before the program, so even the
  // first `listen` is the patched one.
  const env = { ...process.env, NODE_OPTIONS: `--require ${preload}` };
  const { line, child } = await program.start(["--no-open", ...options], env);
  const { port } = new URL(line.split(" ").at(-1) ?? "");
  const stranger = createServer().listen({ port: Number(port), host: "::1" });
  // The stranger must hold the port before IPv6 comes back. The program tries again every 100 ms
  // and would otherwise be the faster one.
  await once(stranger, "listening");
  writeFileSync(switched, "");
  // Both waits begin together, because the message and the end may come so close to each other
  // that a later wait would miss one.
  const [[told], [code]] = await Promise.all([
    child.stderr ? once(child.stderr, "data") : [],
    once(child, "exit"),
  ]);
  expect(String(told)).toMatch(/^Veldo Reader has ended: another user/);
  expect(code).toBe(1);
  stranger.close();
  // The same folder can be used at once, so the program that ended has not left it locked. This
  // start has no preload and sees the system as it is.
  expect((await start(...options)).line).toContain("Veldo Reader runs at");
});

it("starts an account server for the app, unless it was given one", async () => {
  const serverOf = async (name: string, ...options: string[]) => {
    const { line, child } = await start("--port", "0", "--data", join(folder, name), ...options);
    const { origin, hash } = new URL(line.split(" ").at(-1) ?? "");
    const headers = { "x-veldo-key": hash.slice("#key=".length) };
    // The answer is packed, and `unpackBoot` has to open it before the account server's address
    // can be read.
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
    // The next start uses the same folder. If this program still ran, that start would only name
    // its address and end, and its option would not be tried.
    await once(child, "exit");
  }
});
