// Syncs a large library with Debian's Apache.

import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { programOf } from "../scripts/debianPackages.mjs";
import { loadTypeScript } from "./loadTypeScript.mjs";
import { measureInPage } from "./measureInPage.mjs";

/** @returns {Promise<{ name: string, figure: string }[]>} */
export async function measureSync() {
  if (!programOf("apache")) return [{ name: "skipped", figure: "needs Debian's apache2-bin" }];
  const apache = await (await loadTypeScript("test/servers/apache.ts")).startApache();
  const data = mkdtempSync(join(tmpdir(), "veldo-bench-sync-"));
  try {
    mkdirSync(join(data, "documents"));
    // `syncInPage.ts` reads this record in the page. The direct address replaces the record's own
    // `url`.
    writeFileSync(
      join(data, "documents/drive.json"),
      JSON.stringify({ ...apache.record, url: apache.directUrl }),
    );
    return await measureInPage("bench/syncInPage.ts", data);
  } finally {
    // Runs after a failed measurement too, so that no server outlives the benchmark.
    await apache.stop();
    rmSync(data, { recursive: true });
  }
}
