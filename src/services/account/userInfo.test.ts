/*
 * Feeds loadUserInfo prepared replies and checks which record it returns and what it leaves in the
 * token store and settings. The replies are set on the session's shared client, the same object
 * that loadUserInfo asks for.
 */
import { beforeEach, expect, it, vi } from "vitest";
import type { ServerReply } from "@/kit/account/serverReply";
import { ConfigService } from "@/kit/settings/configService";
import { TokenService } from "../tokenService";
import { getUserRequest } from "./userApi";
import { loadUserInfo, type UserInfo } from "./userInfo";

/**
 * Ending a session drops the client and this spy with it, so each test sets its own.
 */
const answer = (reply: ServerReply<UserInfo>) =>
  vi.spyOn(getUserRequest(), "getUserInfo").mockResolvedValue(reply);

beforeEach(async () => {
  await TokenService.setToken("is_authed", "yes");
  await TokenService.setToken("user_info", '{"time_created":5}');
});

it("falls back to the last known record while the server cannot be reached", async () => {
  answer({ code: 503, msg: "" });
  expect(await loadUserInfo()).toEqual({ time_created: 5 });
  expect(await TokenService.getToken("is_authed")).toBe("yes");
});

it("ends the session when the server refuses it", async () => {
  // Code 10002 ends the session just as 401 does.
  answer({ code: 10002, msg: "" });
  expect(await loadUserInfo()).toBeNull();
  expect(await TokenService.getToken("is_authed")).toBe("");
});

it("takes over the account's credential for the drive that both use", async () => {
  const data = { is_enable_veldo_sync: "yes", default_sync_option: "webdav", default_sync_token: "new" };
  answer({ code: 200, msg: "", data });
  await TokenService.setToken("webdav_token", "old");
  // While the device uses another drive, the account's credential is not adopted; once both name
  // webdav, "new" replaces "old".
  ConfigService.setItem("defaultSyncOption", "dropbox");
  await loadUserInfo();
  expect(await TokenService.getToken("webdav_token")).toBe("old");
  ConfigService.setItem("defaultSyncOption", "webdav");
  await loadUserInfo();
  expect(await TokenService.getToken("webdav_token")).toBe("new");
  expect(ConfigService.getReaderConfig("isEnableVeldoSync")).toBe("yes");
  expect(JSON.parse(await TokenService.getToken("user_info"))).toEqual(data);
});
