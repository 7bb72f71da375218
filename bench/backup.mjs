// A backup of 1 GB, from the press to the start of its download, beside `zip` on the same files; and its restore.

import { execFileSync } from "node:child_process";
import { randomBytes } from "node:crypto";
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { programOf } from "../scripts/debianPackages.mjs";
import { withPage } from "./withPage.mjs";

const BOOKS = 256;
const BOOK_SIZE = 4 * 1_048_576;
const patient = { timeout: 600_000 };

/** @returns {Promise<{ name: string, figure: string }[]>} */
export async function measureBackup() {
  if (!programOf("zip")) return [{ name: "zip is not installed", figure: "" }];
  const data = mkdtempSync(join(tmpdir(), "veldo-bench-"));
  const documents = join(data, "documents");
  try {
    mkdirSync(join(documents, "book"), { recursive: true });
    // Like books, these cannot be compressed any further.
    for (let key = 0; key < BOOKS; key++)
      writeFileSync(join(documents, "book", `${key}.epub`), randomBytes(BOOK_SIZE), { flush: true });
    const zip = async (...options) => {
      const archive = join(data, "plain.zip");
      const time = await timed(() => execFileSync("zip", [...options, archive, "book"], { cwd: documents }));
      rmSync(archive);
      return time;
    };
    const [packing, storing] = [await zip("-qr"), await zip("-qr0")];
    const { backup, restore } = await withPage("dist", measureApp, data);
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

async function measureApp(page, address) {
  await page.goto(address);
  await page.getByRole("tab", { name: "Setting" }).click();
  await page.getByRole("link", { name: "Data management" }).click();
  const press = (name) => page.getByRole("button", { name }).click();
  const download = page.waitForEvent("download", patient);
  const backup = await timed(() => Promise.all([download, press("Backup library")]));
  const archive = await (await download).path();
  const [chooser] = await Promise.all([page.waitForEvent("filechooser"), press("Restore library")]);
  const restore = await timed(() =>
    Promise.all([page.getByText("Restore successfully").waitFor(patient), chooser.setFiles(archive)]),
  );
  return { backup, restore };
}

/** In seconds. */
async function timed(work) {
  const start = performance.now();
  await work();
  return (performance.now() - start) / 1_000;
}
