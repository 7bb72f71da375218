// `npm run soak:sync -- [--schedules 10000] [--seed 1] [--drive KIND] [--jobs N]`: tests the app's sync on three
// simulated devices, with an in-memory drive, or with the real client of a drive and its test server.

import { spawn } from "node:child_process";
import { once } from "node:events";
import { mkdtempSync, readFileSync, rmSync } from "node:fs";
import { availableParallelism, tmpdir } from "node:os";
import { join } from "node:path";
import { parseArgs } from "node:util";

const text = { type: "string" };
const { values } = parseArgs({ options: { schedules: text, seed: text, drive: text, jobs: text } });
/**
 * A real drive's client gets only 10 schedules by default, against 10,000 in memory.
 */
const schedules = Number(values.schedules ?? (values.drive ? 10 : 10_000));
const jobs = Number(values.jobs ?? Math.ceil(availableParallelism() / 2));
/**
 * Rounded up, so that no schedule is left over: 10 schedules for 4 jobs give shares of 3, 3, 3 and
 * 1.
 */
const share = Math.ceil(schedules / jobs);
const folder = mkdtempSync(join(tmpdir(), "veldo-soak-"));

/**
 * Runs one share in its own process. The argument is the number of schedules given to earlier
 * jobs; it sets the first seed and names the report, so jobs share neither.
 */
async function runShare(done) {
  const report = join(folder, `${done}.json`);
  const order = {
    first: Number(values.seed ?? 1) + done,
    count: Math.min(share, schedules - done),
    drive: values.drive,
    report,
  };
  const vitest = ["node_modules/vitest/vitest.mjs", "run", "test/soak/schedules.test.ts", "--reporter=dot"];
  const env = { ...process.env, SOAK: JSON.stringify(order) };
  // The event's first argument is the exit code. It is null when a signal ended the process, which
  // counts as broken below.
  const [status] = await once(
    spawn(process.execPath, vitest, { env, stdio: ["ignore", "ignore", "inherit"] }),
    "exit",
  );
  // A broken job answers one verdict with a loss, so that the script ends with status 1 instead of
  // passing over its seeds.
  return status === 0
    ? JSON.parse(readFileSync(report, "utf8"))
    : [{ losses: [`the job from seed ${order.first} broke`] }];
}

/**
 * Rounding can leave fewer processes than jobs: 10 schedules for 6 jobs make shares of 2, and so 5
 * processes.
 */
const shares = Array.from({ length: Math.ceil(schedules / share) }, (_, job) => runShare(job * share));
const verdicts = (await Promise.all(shares)).flat();
rmSync(folder, { recursive: true });

/**
 * Verdicts of runs that broke lack the counts, which then add 0. A true adds 1, so conditions can
 * be counted as well.
 */
const sum = (count) => verdicts.reduce((all, verdict) => all + Number(count(verdict) ?? 0), 0);
const losses = verdicts.flatMap((verdict) => verdict.losses);
for (const loss of losses.slice(0, 20)) console.log(loss);
console.log(`${verdicts.length} schedules over ${values.drive ?? "a drive in memory, a third with server sync"}
${sum((v) => v.runs)} runs with random faults, ${sum((v) => v.failedRuns)} of them failed; ${sum((v) => v.kills)} kills
${sum((v) => v.hadOverlap)} schedules had overlapping runs
${losses.length} of ${sum((v) => v.things)} things lost, in ${sum((v) => v.losses.length > 0)} schedules`);
process.exit(losses.length > 0 ? 1 : 0);
