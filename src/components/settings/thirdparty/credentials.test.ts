/*
 * Checks that servicesWithoutKey reports a service known from a stored record or a switch, and
 * stops once its key is stored.
 */
import { beforeEach, expect, it } from "vitest";
import { ConfigService } from "@/kit/settings/configService";
import { serviceRecords } from "@/services/integrations/outsideServices";
import { storeSettings } from "../../../../test/settings";
import { servicesWithoutKey } from "./credentials";

beforeEach(() => ConfigService.removeItem("thirdpartyToken"));

it("knows the services that a backup or another device has brought without their keys", async () => {
  expect([...(await servicesWithoutKey())]).toEqual([]);
  // A backup holds the records, but neither the switches nor the keys.
  ConfigService.setObjectConfig("siyuanSyncConfig", { serverUrl: "http://desk:6806" }, "thirdpartyToken");
  // Even an empty record makes a service known, because its presence counts and not its content.
  ConfigService.setObjectConfig("readwiseSyncConfig", {}, "thirdpartyToken");
  // This service has no record here, so it is found through its switch alone.
  storeSettings({ isEnableNotionSync: "yes" });
  expect([...(await servicesWithoutKey())].sort()).toEqual([
    "isEnableNotionSync",
    "isEnableReadwiseSync",
    "isEnableSiYuanSync",
  ]);
  await serviceRecords.write("siyuanSyncConfig", { serverUrl: "http://desk:6806", token: "again" });
  expect([...(await servicesWithoutKey())]).not.toContain("isEnableSiYuanSync");
});
