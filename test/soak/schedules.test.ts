// A few fixed schedules. `npm run soak:sync` runs this file with many more.

import { writeFileSync } from "node:fs";
import { expect, test } from "vitest";
import { isDriveType } from "@/kit/drives/driveKinds";
import { runSchedule, type Verdict } from "./schedule";

const order: { first?: number; count?: number; drive?: string; report?: string } = JSON.parse(
  process.env.SOAK ?? "{}",
);
const { first = 1, count = 18, drive = "", report } = order;

test("three devices lose nothing", { timeout: report ? 0 : undefined }, async () => {
  if (drive && !isDriveType(drive)) throw new Error(`There is no drive ${drive}`);
  const verdicts: (Partial<Verdict> & Pick<Verdict, "losses">)[] = [];
  for (let seed = first; seed < first + count; seed++) {
    const verdict = await runSchedule(seed, isDriveType(drive) ? drive : undefined).catch((error) => ({
      losses: [`a clean run failed: ${error.stack}`],
    }));
    verdicts.push({ ...verdict, losses: verdict.losses.map((loss) => `seed ${seed}: ${loss}`) });
  }
  if (report) writeFileSync(report, JSON.stringify(verdicts));
  else expect(verdicts.flatMap(({ losses }) => losses)).toEqual([]);
});
