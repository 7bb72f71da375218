// The data sources' credentials, against a real account server and a drive's token endpoint.

import { afterAll, beforeEach, expect, test, vi } from "vitest";
import { DriveHttp } from "@/kit/drives/driveHttp";
import { megaSessions } from "@/kit/drives/mega/megaConstants";
import { ConfigService } from "@/kit/settings/configService";
import { chooseServer, signIn } from "../../../test/account/signIn";
import { startTestServer } from "../../../test/account/testServer";
import { startSmallServer } from "../../../test/servers/frame";
import { handleClearToken } from "../account/session";
import { encryptToken } from "../account/thirdpartyApi";
import { loadUserInfo } from "../account/userInfo";
import { TokenService } from "../tokenService";
import { removeAllCloudConfig } from "./cloudToken";
import { SyncService } from "./syncService";
import { handleAutoCloudSync, tellServer } from "./veldoSync";

/**
 * A request gets this pair of tokens unless `drive.fault` names another reply. `refuse` answers as
 * a token endpoint does when a refresh token no longer holds.
 */
const drive = await startSmallServer(
  () => ({ body: { access_token: "renewed", refresh_token: "rotated", expires_in: 3_600 } }),
  { faultReplies: { refuse: { status: 400, body: { error: "invalid_grant" } } } },
);
const registration = { clientId: "veldo", clientSecret: "secret", tokenUrl: drive.url };
/**
 * All three providers renew at the small server, so the length of `drive.requests` is the number
 * of renewals.
 */
const providers = { boxnet: registration, dropbox: registration, microsoft: registration };
const server = await startTestServer({ providers });
afterAll(() => Promise.all([drive.stop(), server.stop()]));

let users = 0;
beforeEach(async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  drive.fault = () => undefined;
  drive.requests.length = 0;
  await handleClearToken();
  // A new account each time keeps what one test has told the server out of the next.
  await signIn(server, `reader${++users}@example.org`);
});

async function bind(type: string, minutesLeft: number): Promise<void> {
  await encryptToken(type, {
    access_token: "old",
    refresh_token: "first",
    expires_at: Date.now() + minutesLeft * 60_000,
  });
  ConfigService.setListConfig(type, "dataSourceList");
  ConfigService.setItem("defaultSyncOption", type);
}

// With 10 minutes left a token is renewed, with 20 not yet. Dropbox keeps its first refresh token
// although the reply carries another one, and pcloud, which has no registration here, keeps even
// an expired token without a request.
test.each([
  ["boxnet", 10, { access_token: "renewed", refresh_token: "rotated" }],
  ["dropbox", 10, { access_token: "renewed", refresh_token: "first" }],
  ["microsoft", 10, { access_token: "renewed", refresh_token: "rotated" }],
  ["dropbox", 20, { access_token: "old" }],
  ["pcloud", 0, { access_token: "old" }],
])(
  "%s with %i minutes left: all callers get one drive, and what is stored holds",
  async (type, minutes, stored) => {
    await bind(type, minutes);
    // Both calls wait in the queue of this type, so the second finds the credential that the first
    // has renewed, and with it the cached drive.
    const [one, other] = await Promise.all([SyncService.getSyncUtil(), SyncService.getSyncUtil()]);
    expect([one.type, other === one]).toEqual([type, true]);
    // Drops what is held in memory, so that the credential is read again from where it was stored.
    removeAllCloudConfig();
    expect(await SyncService.getCloudConfig(type)).toMatchObject(stored);
    expect(drive.requests).toHaveLength(stored.access_token === "old" ? 0 : 1);
  },
);

test("a drive goes on with the renewed token when a run outlasts the first one", async () => {
  await bind("boxnet", 20);
  const drive = await SyncService.getSyncUtil();
  const send = vi.spyOn(DriveHttp.prototype, "send").mockRejectedValue(new Error("no network"));
  await drive.listFiles("book").catch(() => {});
  // Ten of the 20 minutes pass, which leaves 10, so a renewal is due as in the table above. The
  // time is computed outside the mock, which would otherwise call itself.
  const now = Date.now() + 600_000;
  vi.spyOn(Date, "now").mockImplementation(() => now);
  await drive.listFiles("book").catch(() => {});
  vi.restoreAllMocks();
  expect(send.mock.calls.map(([{ headers }]) => headers?.Authorization)).toEqual([
    "Bearer old",
    "Bearer renewed",
  ]);
});

test("the account's older credential does not take the place of one that is being renewed", async () => {
  await bind("boxnet", 10);
  ConfigService.setReaderConfig("isEnableVeldoSync", "yes");
  expect(await tellServer("yes")).toBe(true);
  const { setToken } = TokenService;
  let asked: Promise<unknown> | undefined;
  vi.spyOn(TokenService, "setToken").mockImplementation((key, value) => {
    // Loading the account's data, which still has the older credential, starts just as the renewed
    // one is being written, so that the two overlap. However often the key is written, it starts
    // once.
    if (key === "boxnet_token") asked ??= loadUserInfo();
    return setToken(key, value);
  });
  await SyncService.getSyncUtil();
  await asked;
  vi.restoreAllMocks();
  removeAllCloudConfig();
  expect(await SyncService.getCloudConfig("boxnet")).toMatchObject({ refresh_token: "rotated" });
  expect(drive.requests).toHaveLength(1);
});

test("what another device has renewed is not renewed again with the spent token", async () => {
  await bind("boxnet", 50);
  ConfigService.setReaderConfig("isEnableVeldoSync", "yes");
  await tellServer("yes");
  // The account keeps the credential with 50 minutes while this device goes back to one with 10,
  // as if another device had renewed it. The account's must win without a request to the drive.
  await bind("boxnet", 10);
  const config = await SyncService.getCloudConfig("boxnet");
  expect(Number(config?.expires_at)).toBeGreaterThan(Date.now() + 45 * 60_000);
  expect(drive.requests).toEqual([]);
});

test("only a refusal drops the source: not the lack of a network, nor a hiccup", async () => {
  await bind("dropbox", 0);
  // Renewal goes through the account server, so one that cannot be reached stands for the missing
  // network.
  await chooseServer("http://127.0.0.1:9");
  expect((await SyncService.getSyncUtil()).type).toBe("");
  await chooseServer(server.url);
  drive.fault = () => "fail";
  expect((await SyncService.getSyncUtil()).type).toBe("");
  drive.fault = () => undefined;
  // The source works again without a new `bind`, so neither failure has removed it.
  expect((await SyncService.getSyncUtil()).type).toBe("dropbox");

  // The step before has renewed the token, so an expired one is needed to bring about another
  // renewal.
  await bind("dropbox", 0);
  drive.fault = () => "refuse";
  expect((await SyncService.getSyncUtil()).type).toBe("");
  expect([
    ConfigService.getItem("defaultSyncOption"),
    ConfigService.getAllListConfig("dataSourceList"),
  ]).toEqual([undefined, []]);
});

test("signing out ends the drive that was handed out; the next sign-in adopts the account's source", async () => {
  await encryptToken("webdav", { url: drive.url });
  ConfigService.setListConfig("webdav", "dataSourceList");
  ConfigService.setItem("defaultSyncOption", "webdav");
  const old = await SyncService.getSyncUtil();
  expect(await handleAutoCloudSync()).toBe(false);
  await tellServer("yes");

  megaSessions.set("reader@example.org\nsecret", { sessionId: "1", masterKey: new Uint8Array(16) });
  await handleClearToken();
  expect([...megaSessions]).toEqual([]);
  // Signing out has given up this drive, though the test still holds it: the call rejects before a
  // request is sent.
  await expect(old.listFiles("book")).rejects.toThrow();
  expect(drive.requests).toEqual([]);

  server.pass(120);
  // The counter is not raised, so this is the same account as before, which knows the source.
  await signIn(server, `reader${users}@example.org`);
  expect(await handleAutoCloudSync()).toBe(true);
  expect(await SyncService.getCloudConfig("webdav")).toEqual({ url: drive.url });
});
