/*
 * Runs the form's save handler against the real config and store, without rendering anything. The
 * open sheet tells the outcome: it is closed after a save and still there after a rejection.
 */
import { beforeEach, expect, it } from "vitest";
import { ConfigService } from "@/kit/settings/configService";
import { useManagerStore } from "@/stores/managerStore";
import { addKindleDevice, saveKindleDevice } from "./addKindleDevice";

// Opens the form anew, so that an empty `currentSheet` can only come from the save.
beforeEach(addKindleDevice);

// Case and outer spaces are tolerated, but the value is stored as typed. Saving "First" again
// replaces its address without listing it twice.
it.each(["me@kindle.com", "Me@FREE.Kindle.CN ", " me@kindle.cn"])("accepts %j", (value) => {
  saveKindleDevice({ label: "First", value: "old@kindle.com" });
  saveKindleDevice({ label: "Second", value });
  saveKindleDevice({ label: "First", value });
  expect(useManagerStore.getState().kindleDeviceList).toEqual(["First", "Second"]);
  expect(ConfigService.getAllObjectConfig("kindleDevices").First).toEqual({ label: "First", value });
  expect(useManagerStore.getState().currentSheet).toBe("");
});

it.each(["", "me@kindle.com.example", "me@notkindle.com", "kindle.com"])("rejects %j", (value) => {
  saveKindleDevice({ label: "Wrong", value });
  expect(ConfigService.getAllObjectConfig("kindleDevices").Wrong).toBeUndefined();
  expect(useManagerStore.getState().currentSheet).toBe("generalInputSheet");
});

it("rejects a device without a name, because it could not be removed", () => {
  saveKindleDevice({ label: "", value: "me@kindle.com" });
  expect(useManagerStore.getState().kindleDeviceList).not.toContain("");
  expect(useManagerStore.getState().currentSheet).toBe("generalInputSheet");
});
