// Creates a home folder with an iCloud Drive for this process's host. The only fault that it can simulate is that
// iCloud is turned off.

import { mkdirSync, mkdtempSync, rmSync, symlinkSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { contentOfFolder, type DriveServer } from "./driveServer";
import type { Faulty } from "./frame";

export async function startICloud(): Promise<DriveServer> {
  const home = mkdtempSync(join(tmpdir(), "veldo-icloud-"));
  const [kept, drive] = [join(home, "kept"), join(home, "iCloudDrive")];
  mkdirSync(kept);
  symlinkSync(kept, drive);
  const before = process.env.HOME;
  process.env.HOME = home;
  return {
    ...contentOfFolder(join(kept, "VeldoReader/Documents")),
    record: {},
    refusedRecord: {},
    faults: {
      requests: [],
      set fault(ask: Faulty["fault"]) {
        rmSync(drive, { force: true });
        if (!ask({ method: "", path: "" })) symlinkSync(kept, drive);
      },
    },
    stop: async () => {
      process.env.HOME = before;
      rmSync(home, { recursive: true, force: true });
    },
  };
}
