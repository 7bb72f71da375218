/*
 * Fills the token store and the settings with traces of an account, ends the session through
 * handleExitApp and checks what remains. Toast, callback and page change write to one list, which
 * proves their order. The region cases call regionOfPlace directly, without the device's settings.
 */
import { expect, it, vi } from "vitest";
import { ConfigService } from "@/kit/settings/configService";
import { setNavigator } from "../navigation";
import { setToastDisplay } from "../toast";
import { TokenService } from "../tokenService";
import { regionOfPlace } from "./serverRegion";
import { handleExitApp, registerExitAppCallback } from "./session";

it("ends a refused session: nothing of the account is left, and the user can sign in again", async () => {
  const steps: string[] = [];
  setToastDisplay({ show: ({ text }) => steps.push(text), hide: () => {} });
  setNavigator({ push: (path) => steps.push(path), replace: () => {}, back: () => {} });
  const reset = vi.fn(() => steps.push("reset"));
  registerExitAppCallback(reset);
  // Callbacks are kept in a set, so the repeated one runs once.
  registerExitAppCallback(reset);
  // Drive tokens are cleared by way of this list; an unlisted drive would keep its own.
  ConfigService.setAllListConfig(["webdav", "dropbox"], "dataSourceList");
  ConfigService.setItem("defaultSyncOption", "webdav");
  const tokens = ["is_authed", "access_token", "refresh_token", "user_info", "webdav_token", "dropbox_token"];
  for (const key of [...tokens, "expires_at"]) await TokenService.setToken(key, "something");

  await handleExitApp();

  expect(steps).toEqual(["Authorization failed, please login again", "reset", "/login"]);
  expect(await Promise.all(tokens.map(TokenService.getToken))).toEqual(tokens.map(() => ""));
  // Signing out leaves the expiry; loginRegister deletes it before storing new tokens.
  expect(await TokenService.getToken("expires_at")).toBe("something");
  expect(ConfigService.getItem("defaultSyncOption")).toBeFalsy();
  expect(ConfigService.getAllListConfig("dataSourceList")).toEqual([]);
});

// One sign of China is enough, whatever the other two say; without any, the region is global.
it.each([
  [{ timeZone: "Europe/Berlin", regionCode: "DE", languageTag: "zh-Hans-CN" }, "china"],
  [{ timeZone: "Asia/Urumqi", regionCode: "US", languageTag: "en-US" }, "china"],
  [{ timeZone: null, regionCode: "CN", languageTag: "en" }, "china"],
  [{ timeZone: "Asia/Hong_Kong", regionCode: "HK", languageTag: "zh-Hant-HK" }, "global"],
  [{}, "global"],
] as const)("finds the servers' region of %o", (place, region) => {
  expect(regionOfPlace(place)).toBe(region);
});
