// A backup of 1 GB, from the press to the start of its download, beside `zip` on the same files; and its restore.

import { execFileSync } from "node:child_process";
import { randomBytes } from "node:crypto";
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { programOf } from "../scripts/debianPackages.mjs";
import { withPage } from "./withPage.mjs";

const BOOKS = 256;
/**
 * 4 MiB each, so 256 books make 1 GiB.
 */
const BOOK_SIZE = 4 * 1_048_576;
const ROUNDS = 3;
const patient = { timeout: 600_000 };

/** @returns {Promise<{ name: string, figure: string }[]>} */
export async function measureBackup() {
  // Answers a row all the same, so that the other parts of the bench still run.
  if (!programOf("zip")) return [{ name: "zip is not installed", figure: "" }];
  const data = mkdtempSync(join(tmpdir(), "veldo-bench-"));
  const documents = join(data, "documents");
  try {
    // The books must lie here before `withPage` gets the folder. `flush` puts each on the disk at
    // once; writes still pending would slow the first measurement.
    mkdirSync(join(documents, "book"), { recursive: true });
    // Like books, these cannot be compressed any further.
    for (let key = 0; key < BOOKS; key++)
      writeFileSync(join(documents, "book", `${key}.epub`), randomBytes(BOOK_SIZE), { flush: true });
    // The archive lies outside the packed folder, so it cannot pack itself. It is removed after
    // each run, outside the timing, because `zip` would update an existing one instead of starting
    // afresh.
    const zip = async (...options) => {
      const archive = join(data, "plain.zip");
      const time = await timed(() => execFileSync("zip", [...options, archive, "book"], { cwd: documents }));
      rmSync(archive);
      return time;
    };
    const packing = await zip("-qr");
    const measure = (page, address) => measureApp(page, address, () => zip("-qr0"));
    const { backup, storing, restore } = await withPage("dist", measure, data);
    // A backup of 12 s beside a `zip` of 8 s takes 1.50 times that.
    const beside = (time) =>
      `${time.toFixed(1)} s; the backup takes ${(backup / time).toFixed(2)} times that`;
    return [
      { name: "backup", figure: `${backup.toFixed(1)} s` },
      { name: "zip -r", figure: beside(packing) },
      { name: "zip -r -0, which does not try to compress", figure: beside(storing) },
      { name: "restore", figure: `${restore.toFixed(1)} s` },
    ];
  } finally {
    rmSync(data, { recursive: true });
  }
}

/** Backups and `zip` take turns, because a busy computer slows both. The best of each counts. */
async function measureApp(page, address, zip) {
  await page.goto(address);
  await page.getByRole("tab", { name: "Setting" }).click();
  await page.getByRole("link", { name: "Data management" }).click();
  const press = (name) => page.getByRole("button", { name }).click();
  const [backups, zips] = [[], []];
  let archive;
  for (let round = 0; round < ROUNDS; round++) {
    // Keeps one download at a time on the disk. The last one stays, for the restore.
    await archive?.delete();
    // Waits for the event before the press, which could otherwise set it off unheard. The time
    // ends when the download starts.
    const download = page.waitForEvent("download", patient);
    backups.push(await timed(() => Promise.all([download, press("Backup library")])));
    archive = await download;
    // Resolves when the download is complete, so `zip` does not run beside it.
    await archive.path();
    zips.push(await zip());
  }
  const [chooser] = await Promise.all([page.waitForEvent("filechooser"), press("Restore library")]);
  // Looks for the message before the file is handed over; the time runs from the handover until
  // the message shows.
  const restored = page.getByText("Restore successfully").waitFor(patient);
  const restore = await timed(async () => Promise.all([restored, chooser.setFiles(await archive.path())]));
  return { backup: Math.min(...backups), storing: Math.min(...zips), restore };
}

/** In seconds. */
async function timed(work) {
  const start = performance.now();
  // Also takes work that is done when it returns, such as `execFileSync`.
  await work();
  return (performance.now() - start) / 1_000;
}
