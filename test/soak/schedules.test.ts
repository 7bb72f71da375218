// Runs a few fixed schedules. `npm run soak:sync` runs this file with many more.

import { writeFileSync } from "node:fs";
import { expect, test } from "vitest";
import { isDriveType } from "@/kit/drives/driveKinds";
import { runJoining } from "./joining";
import { runSchedule, type Verdict } from "./schedule";

/**
 * The soak script passes its order as JSON in SOAK. Without it the defaults apply, and seeds 1 to
 * 12 run.
 */
const order: { first?: number; count?: number; drive?: string; report?: string } = JSON.parse(
  process.env.SOAK ?? "{}",
);
const { first = 1, count = 12, drive = "", report } = order;
const onceFailed = [945, 4840, 8304, 21000390, 61009006];
const onceFailedToJoin = [
  286, 343, 551, 502101, 630024, 3001305, 3010725, 3020453, 3020653, 3220537, 11001385, 11009085,
];

// A timeout of 0 switches off the time limit for long reported runs; undefined keeps the
// configured one.
test("three devices lose no data", { timeout: report ? 0 : undefined }, async () => {
  if (drive && !isDriveType(drive)) throw new Error(`There is no drive ${drive}`);
  const verdicts: (Partial<Verdict> & Pick<Verdict, "losses">)[] = [];
  const seeds = Array.from({ length: count }, (_, at) => first + at);
  const judge = async (seed: number, run: () => Promise<Verdict>) => {
    // A run that throws becomes a loss with its stack, so the remaining seeds still run. Such a
    // verdict has no counts, hence the Partial type.
    const verdict = await run().catch((error) => ({ losses: [`a clean run failed: ${error.stack}`] }));
    verdicts.push({ ...verdict, losses: verdict.losses.map((loss) => `seed ${seed}: ${loss}`) });
  };
  // The seeds listed above run only without a report, in addition to the ordered ones.
  for (const seed of report ? seeds : [...seeds, ...onceFailed]) {
    await judge(seed, () => runSchedule(seed, isDriveType(drive) ? drive : undefined));
  }
  // Libraries that are joined.
  if (!drive) for (const seed of seeds) if (seed % 4 === 1) await judge(seed, () => runJoining(seed));
  if (!report) for (const seed of onceFailedToJoin) await judge(seed, () => runJoining(seed, false));
  // With a report, losses are written and not asserted. The process can then exit with 0, and the
  // script that started it reads them.
  if (report) writeFileSync(report, JSON.stringify(verdicts));
  else expect(verdicts.flatMap(({ losses }) => losses)).toEqual([]);
});
