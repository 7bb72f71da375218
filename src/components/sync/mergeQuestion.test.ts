// Simulates one device with several accounts, each of which has its own library on the account server.

import { afterAll, beforeAll, beforeEach, expect, it, vi } from "vitest";
import { ConfigService } from "@/kit/settings/configService";
import { handleClearToken } from "@/services/account/session";
import { getThirdpartyRequest } from "@/services/account/thirdpartyApi";
import { clearAllData } from "@/services/backup/clearData";
import { DatabaseService } from "@/services/records/databaseService";
import { isMergeRefused } from "@/services/sync/mergeConsent";
import { tellServer } from "@/services/sync/veldoSync";
import { useManagerStore } from "@/stores/managerStore";
import { signIn } from "../../../test/account/signIn";
import { startTestServer } from "../../../test/account/testServer";
import { connectTestDrive } from "../../../test/testDrive";
import { testBook } from "../../../test/testRecords";
import { setDefaultSource } from "./binding";
import { runRequestedSync } from "./syncRunner";

/**
 * Runs the real sync against a test server and checks when the user is asked about merging. A
 * store subscription plays the user: it counts the merge questions and replies with `answer`.
 * `enter` changes the account, `here` lists the device's books and `there` those on the server.
 * `sync` returns only after a reply has taken effect, so the libraries can be compared right away.
 */
const server = await startTestServer();
afterAll(server.stop);

let answer = "no";
let questions = 0;
let answered: Promise<void> | undefined;
useManagerStore.subscribe(({ currentSheet, sheetListConfig: { target, list } }, before) => {
  // Counts a sheet only at the moment it opens. Other store changes while it is open leave
  // `currentSheet` the same and would otherwise count as further questions.
  if (target !== "confirmMerge" || currentSheet === before.currentSheet || !currentSheet) return;
  questions++;
  const sheetValue = list.find(({ value }) => value === answer) ?? null;
  // The answer comes only after the sync that has asked is finished.
  answered = vi
    .waitUntil(() => !useManagerStore.getState().refreshing)
    .then(() => useManagerStore.setState({ sheetValue, currentSheet: "" }));
});

const addBook = (key: string) =>
  DatabaseService.saveRecord(testBook({ key, name: key, format: "TXT", size: 1 }), "books");
const here = () => DatabaseService.getAllRecordKeys("books");

async function enter(name: string): Promise<void> {
  // Signing out first makes entering the same account twice a real new sign-in.
  await handleClearToken();
  server.pass(120);
  await signIn(server, `${name}@example.org`);
  await useManagerStore.getState().fetchIsAuthed();
  connectTestDrive();
  await tellServer("yes");
}

/** The books in the account's library on the server. */
async function there(): Promise<string[]> {
  const { data } = await getThirdpartyRequest().getSyncDataByType({ type: "books" });
  return JSON.parse(data || "[]").map(({ key }: { key: string }) => key);
}

/** Runs a sync and returns how often the user was asked. */
async function sync(isAutomatic: boolean): Promise<number> {
  const before = questions;
  // No `SyncTask` is mounted here, so the flag is set and the runner started by hand.
  useManagerStore.setState({ refreshing: true, autoRefreshing: isAutomatic });
  await runRequestedSync();
  if (questions === before) return 0;
  await answered;
  if (answer === "yes") {
    // Consent requests another sync, which has to be run by hand as well. After a refusal there is
    // none, so it is enough to wait until the refusal is stored.
    await vi.waitUntil(() => useManagerStore.getState().refreshing);
    await runRequestedSync();
  } else await vi.waitUntil(isMergeRefused);
  return questions - before;
}

beforeAll(() => void vi.spyOn(console, "info").mockImplementation(() => {}));
// This empties the device but not the server, whose accounts keep their books. The second test
// therefore uses an account of its own.
beforeEach(async () => {
  await clearAllData();
  answer = "no";
});

it("asks before uploading this device's library to another account, and syncs nothing without consent", async () => {
  await addBook("ann's");
  await enter("ann");
  expect([await sync(true), await there()]).toEqual([0, ["ann's"]]);
  await enter("ann");
  expect(await sync(true)).toBe(0);

  await handleClearToken();
  await addBook("made while nobody was signed in");
  await enter("bob");
  // The first automatic sync asks, the second respects the refusal, and the one started by the
  // user asks again.
  expect([await sync(true), await sync(true), await sync(false)]).toEqual([1, 0, 1]);
  expect(await there()).toEqual([]);

  // After signing in again, the user is asked again, because the library still belongs to Ann.
  await enter("bob");
  answer = "yes";
  expect([await sync(true), await sync(true)]).toEqual([1, 0]);
  // Ann's book and the one added while signed out.
  expect(await there()).toHaveLength(2);
  await enter("ann");
  answer = "no";
  // The library has been merged into Bob's account, so Ann is asked now. Her refusal leaves her
  // account with its single book.
  expect([await sync(true), await there()]).toEqual([1, ["ann's"]]);
});

it("asks before merging two libraries that have never been synced, but not if the device or the account is empty", async () => {
  await enter("cem");
  await addBook("cem's");
  expect([await sync(true), await there()]).toEqual([0, ["cem's"]]);

  await clearAllData();
  await enter("cem");
  // The emptied device receives the account's book without a question.
  expect([await sync(true), await here()]).toEqual([0, ["cem's"]]);

  await clearAllData();
  await addBook("other");
  await enter("cem");
  // Both sides have a book, so the user is asked, and after the refusal neither side receives the
  // other's.
  expect([await sync(true), await here(), await there()]).toEqual([1, ["other"], ["cem's"]]);
  // For another data source, the user is asked again.
  await setDefaultSource("webdav");
  // `setDefaultSource` forgets the earlier answer, which would have kept an automatic sync silent.
  // The "no" found here comes from the new question.
  expect([await sync(true), ConfigService.getItem("mergeAnswer")]).toEqual([1, "no"]);
  answer = "yes";
  // A sync started by the user asks despite the refusal. The keys are sorted because their order
  // does not matter.
  expect([await sync(false), (await here()).sort(), (await there()).sort()]).toEqual([
    1,
    ["cem's", "other"],
    ["cem's", "other"],
  ]);
});
