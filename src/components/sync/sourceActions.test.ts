// Checks what happens to the library's copy on the account server when the user changes data sources.

import { afterAll, beforeEach, expect, it } from "vitest";
import { ConfigService } from "@/kit/settings/configService";
import { handleClearToken } from "@/services/account/session";
import { encryptToken, getThirdpartyRequest } from "@/services/account/thirdpartyApi";
import { getUserRequest } from "@/services/account/userApi";
import { unbindSource } from "@/services/sync/cloudToken";
import { tellServer } from "@/services/sync/veldoSync";
import { TokenService } from "@/services/tokenService";
import { useManagerStore } from "@/stores/managerStore";
import { signIn } from "../../../test/account/signIn";
import { startTestServer } from "../../../test/account/testServer";
import { setDefaultSource } from "./binding";
import { handleDefault, removeSource, settingsHost, switchVeldoSync } from "./sourceActions";

/**
 * The server is awaited at the top level, so it is up before the first test starts. It serves
 * every test in turn, which is why each test signs in with an account of its own.
 */
const server = await startTestServer();
afterAll(server.stop);

/** The entry to choose in each list sheet, by the sheet's `target`. */
let answers: Record<string, string> = {};
const asked: string[] = [];
// Plays the user. It reacts only when the list sheet opens, so its own closing update, which sets
// `currentSheet` to "", does not set it off again. The answer is given in a microtask, after the
// update that opened the sheet has run through. A target without an entry in `answers`, or with a
// value that is not in the list, is answered with null.
useManagerStore.subscribe(({ currentSheet, sheetListConfig: { target, list, text } }, before) => {
  if (currentSheet !== "generalListSheet" || before.currentSheet === currentSheet) return;
  asked.push(`${target}: ${text}`);
  const sheetValue = list.find(({ value }) => value === answers[target]) ?? null;
  queueMicrotask(() => useManagerStore.setState({ sheetValue, currentSheet: "" }));
});

/**
 * Stores the credentials and lists the source as bound, but does not make it the default. Tests
 * that need a new default choose it themselves.
 */
async function bind(source: string, url: string): Promise<void> {
  await encryptToken(source, { url });
  ConfigService.setListConfig(source, "dataSourceList");
}

const records = '[{"key":"1"}]';
/**
 * Asks the server each time, so the tests compare what is really stored there and not a local
 * state.
 */
const kept = async () => (await getThirdpartyRequest().getSyncDataByType({ type: "books" })).data;
const known = async () => (await getUserRequest().getUserInfo()).data;

/**
 * Counted up before each test, so no account inherits a library. Within a test the number stays
 * the same and can be used to sign in to the same account again.
 */
let users = 0;
beforeEach(async () => {
  answers = {};
  asked.length = 0;
  await handleClearToken();
  await signIn(server, `reader${++users}@example.org`);
  await useManagerStore.getState().fetchIsAuthed();
  await bind("webdav", "old");
  // Written straight into the settings, so the starting state does not pass through
  // `setDefaultSource`, which the tests exercise.
  ConfigService.setItem("defaultSyncOption", "webdav");
  await tellServer("yes");
  await useManagerStore.getState().fetchUserInfo();
  await getThirdpartyRequest().updateSyncData({ books: records });
});

/**
 * Follows the path of a finished binding: new credentials first, then `onBound`, which goes on
 * because no other source is the default.
 */
const bindAnew = async () => {
  await bind("webdav", "new");
  await settingsHost.onBound("webdav");
};

// Each row holds a name, the action, and the source that the server must name afterwards. Without
// a local default the server still names the former drive, "webdav".
it.each<[string, () => Promise<unknown>, string]>([
  [
    "a drive is authorised again after it was refused",
    async () => {
      await unbindSource("webdav");
      await bindAnew();
    },
    "webdav",
  ],
  ["the present drive is bound anew", bindAnew, "webdav"],
  [
    "another drive becomes the default",
    async () => {
      await bind("s3compatible", "other");
      await handleDefault("s3compatible");
    },
    "s3compatible",
  ],
  ["no drive is the default any more", () => handleDefault(""), "webdav"],
  [
    "the drive is removed",
    async () => {
      answers = { removeSyncOption: "webdav", confirmRemoveSync: "yes" };
      await removeSource();
      expect(ConfigService.getItem("defaultSyncOption")).toBeUndefined();
    },
    "webdav",
  ],
  [
    "a new phone binds a drive",
    async () => {
      // Signing out and in again with the same number reaches the account whose copy `beforeEach`
      // has stored, now with "dropbox" instead of "webdav".
      await handleClearToken();
      server.pass(120);
      await signIn(server, `reader${users}@example.org`);
      await useManagerStore.getState().fetchUserInfo();
      await bind("dropbox", "new");
      await setDefaultSource("dropbox");
    },
    "dropbox",
  ],
])("keeps the server's copy when %s", async (_way, act, source) => {
  await act();
  const { default_sync_token: token, ...user } = (await known()) ?? {};
  expect(user).toMatchObject({ is_enable_veldo_sync: "yes", default_sync_option: source });
  // Two rows end without a local default, so they have no current token to compare.
  if (ConfigService.getItem("defaultSyncOption"))
    expect(token).toBe(await TokenService.getToken(`${source}_token`));
  expect(await kept()).toBe(records);
});

it("deletes the server's copy when Veldo Sync is turned off, after the user has confirmed the loss", async () => {
  answers = { confirmVeldoSyncOff: "no" };
  // With "no" as the answer `switchVeldoSync` returns before it tells the server, so both the
  // setting and the copy stay.
  await switchVeldoSync("no");
  expect([ConfigService.getReaderConfig("isEnableVeldoSync"), await kept()]).toEqual(["yes", records]);
  expect(asked.join()).toContain("will be deleted from our cloud");

  answers = { confirmVeldoSyncOff: "yes" };
  await switchVeldoSync("no");
  expect([ConfigService.getReaderConfig("isEnableVeldoSync"), await kept()]).toEqual(["no", ""]);
});

it("does not turn on Veldo Sync for an account without it", async () => {
  await handleClearToken();
  // The prefix "new" makes this a second account, for which `beforeEach` has not turned Veldo Sync
  // on.
  await signIn(server, `new${users}@example.org`);
  await bind("webdav", "own");
  await setDefaultSource("webdav");
  expect(await known()).toMatchObject({ is_enable_veldo_sync: "no" });
});
