/*
 * Runs the page's archive module against a started test host, with a zip written straight into its
 * data folder. It lists that zip, extracts one entry, and then expects two refusals.
 */
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { zipSync } from "fflate";
import { afterEach, expect, it } from "vitest";
import { endTestHost, enterHost, startTestHost, type TestHost } from "../test/testHost";

let host: TestHost;
afterEach(() => endTestHost(host));

it("takes one file out of an archive, also when another has a name that leads out of it", async () => {
  host = await startTestHost();
  await enterHost(host);
  const { archives } = await import("../src/device/storage/archives");
  const content = {
    "a/ü.png": new Uint8Array([1, 2, 3]),
    "../../evil.txt": new Uint8Array(10),
    "a/": new Uint8Array(),
  };
  writeFileSync(join(host.dataFolder, "cache", "comic.cbz"), zipSync(content));
  const comic = "file:///cache/comic.cbz";

  // The folder entry `a/` is left out, while the name that leads upwards is merely listed, since
  // listing writes nothing.
  expect(await archives.list(comic)).toEqual([
    { name: "a/ü.png", size: 3 },
    { name: "../../evil.txt", size: 10 },
  ]);
  await archives.extract(comic, "a/ü.png", "file:///cache/temp/cover.png");
  expect([...readFileSync(join(host.dataFolder, "cache", "temp", "cover.png"))]).toEqual([1, 2, 3]);
  await expect(archives.extract(comic, "b.png", "file:///cache/temp/b.png")).rejects.toMatchObject({
    code: "missing",
  });
  // The entry exists, so the refusal is for the target, which the host checks before it opens the
  // archive.
  await expect(archives.extract(comic, "a/ü.png", "file:///assets/x.png")).rejects.toMatchObject({
    code: "denied",
  });
});
