// Moves 200 MB to real servers and back, by the app and by curl in turns, and watches the host's memory meanwhile.

import { execFile } from "node:child_process";
import { randomBytes } from "node:crypto";
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { promisify } from "node:util";
import { programOf } from "../scripts/debianPackages.mjs";
import { loadTypeScript } from "./loadTypeScript.mjs";
import { withModule } from "./measureInPage.mjs";

/**
 * Measures how fast the app moves a large file compared with curl, against servers on this
 * machine. For a drive in the table, `measureDrives` starts the server, opens a page on a host
 * that keeps its files in a temporary folder, and hands both to `compare`. There the page and curl
 * take turns with the same file, first up, then down, so the downloads fetch what the uploads have
 * left on the server.
 */
const MEGABYTES = 200;
const ROUNDS = 3;

const fileServer = (scheme) => (server) => ({
  direct: { port: String(server.directPort) },
  base: `${scheme}://127.0.0.1:${server.directPort}${server.record.dir}`,
});

/** `reach` tells the way past the faults: for the app's record, and for curl. */
const drives = [
  {
    type: "webdav",
    needs: "apache",
    start: ["apache", "startApache"],
    reach: ({ directUrl }) => ({ direct: { url: directUrl }, base: `${directUrl}/VeldoReader` }),
  },
  {
    type: "s3compatible",
    start: ["s3rver", "startS3rver"],
    reach: ({ directUrl }) => ({ direct: { endpoint: directUrl }, base: `${directUrl}/shelf/VeldoReader` }),
  },
  { type: "sftp", needs: "openssh", start: ["fileServers", "startOpenSsh"], reach: fileServer("sftp") },
  { type: "ftp", needs: "vsftpd", start: ["fileServers", "startVsftpd"], reach: fileServer("ftp") },
];

/** @returns {Promise<{ name: string, figure: string }[]>} */
export async function measureDrives() {
  const data = mkdtempSync(join(tmpdir(), "veldo-bench-drives-"));
  const folder = join(data, "documents/book");
  mkdirSync(folder, { recursive: true });
  writeFileSync(join(folder, "small"), "text");
  // Repeats one random megabyte 200 times, which is cheaper than drawing 200 million random bytes.
  writeFileSync(join(folder, "large"), Buffer.alloc(MEGABYTES * 1e6, randomBytes(1e6)));
  const rows = [];
  try {
    for (const drive of drives) {
      if (drive.needs && !programOf(drive.needs)) {
        rows.push({ name: drive.type, figure: `skipped: needs ${drive.needs}` });
        continue;
      }
      const [module, start] = drive.start;
      const server = await (await loadTypeScript(`test/servers/${module}.ts`))[start]();
      const measure = (page, hostPid) => compare(drive, server, folder, page, hostPid);
      // `stop` is passed without its server, so it must not rely on `this`. It runs after a
      // failure too, before the next drive starts.
      rows.push(...(await withModule("bench/drivesInPage.ts", measure, data).finally(server.stop)));
    }
    return rows;
  } finally {
    rmSync(data, { recursive: true });
  }
}

async function compare({ type, reach }, server, folder, page, hostPid) {
  const { direct, base } = reach(server);
  const record = { ...server.record, ...direct };
  const app = (way, name) =>
    page.evaluate((order) => globalThis.bench.move(...order), [type, record, way, name]);
  const login = record.username ? ["--user", `${record.username}:${record.password}`] : [];
  async function curl(way) {
    const file = way === "up" ? ["-T", join(folder, "large")] : ["-o", join(folder, "curled")];
    const start = performance.now();
    // `-f` turns an HTTP error status into a rejection, so that an error page is not timed as a
    // download.
    await promisify(execFile)("curl", ["-sSfk", ...login, ...file, `${base}/book/large`]);
    return performance.now() - start;
  }

  // Connects once with four bytes, so that the baseline already holds the memory which a first
  // transfer takes.
  await app("up", "small");
  const before = peakMemory(hostPid);
  const rows = [];
  for (const way of ["up", "down"]) {
    const times = { app: [], curl: [] };
    for (let round = 0; round < ROUNDS; round++) {
      times.app.push(await app(way, "large"));
      times.curl.push(await curl(way));
    }
    // The fastest round counts, as other work on the computer adds time. With 4,000 ms for the app
    // and 2,000 ms for curl, the rates are 50 and 100 MB/s, and the ratio is 0.50.
    const [ours, theirs] = [times.app, times.curl].map((list) => (MEGABYTES * 1_000) / Math.min(...list));
    const figure = `${Math.round(ours)} MB/s, ${(ours / theirs).toFixed(2)} × curl's speed`;
    rows.push({ name: `${type}, ${way}`, figure });
  }
  const growth = Math.round(peakMemory(hostPid) - before);
  return [...rows, { name: `${type}, the host's peak memory`, figure: `+${growth} MB` }];
}

function peakMemory(pid) {
  if (process.platform !== "linux") return Number.NaN;
  // VmHWM is the highest resident memory so far, in kB. It does not fall when memory is freed, so
  // one reading after the last round covers both directions.
  return Number(/VmHWM:\s*(\d+)/.exec(readFileSync(`/proc/${pid}/status`, "utf8"))[1]) / 1_000;
}
