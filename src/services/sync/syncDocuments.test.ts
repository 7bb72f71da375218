/*
 * Checks the way of settings and journal through the files in the local folder "config":
 * dumpConfig writes them, loadConfig reads them back and filters what it takes over.
 */
import { expect, test } from "vitest";
import { files } from "@/device/storage/files";
import { ConfigService } from "@/kit/settings/configService";
import { TokenService } from "../tokenService";
import { configPath, dumpConfig, JOURNAL, loadConfig } from "./syncDocuments";

test("the documents bring back what was cleared", async () => {
  ConfigService.setMapConfig("Vol. 1", "7", "shelfList");
  const journal = ConfigService.getAllSyncRecord();
  for (const name of ["config", "sync"] as const) await dumpConfig(name);
  // Without this the last check would pass even if loadConfig did nothing.
  for (const name of ["shelfList", JOURNAL]) ConfigService.removeItem(name);
  expect([ConfigService.getAllMapConfig("shelfList"), ConfigService.getAllSyncRecord()]).toEqual([{}, {}]);

  for (const name of ["config", "sync"] as const) await loadConfig(name);

  expect([ConfigService.getAllMapConfig("shelfList"), ConfigService.getAllSyncRecord()]).toEqual([
    { "Vol. 1": ["7"] },
    journal,
  ]);
});

test("a foreign document sets only known items of the right kind, without their secrets", async () => {
  // Each item in the settings document is itself a JSON text, so the catalogs are encoded twice.
  const opdsCatalogs = JSON.stringify({ c: { url: "shop", password: "secret" } });
  await files.write(
    configPath("config.json"),
    JSON.stringify({ defaultSyncOption: "ftp", recentBooks: "{", opdsCatalogs }),
  );
  await loadConfig("config");
  // isSoundItem turns down "ftp" and the broken "{", so both items stay unset. The catalogs pass,
  // and keepSecrets takes the password out before they are stored.
  expect(["defaultSyncOption", "recentBooks", "opdsCatalogs"].map(ConfigService.getItem)).toEqual([
    undefined,
    undefined,
    '{"c":{"url":"shop"}}',
  ]);
  expect(await TokenService.getToken("opdsCatalogs.c.password")).toBe("secret");
});
