/*
 * Checks `runRequestedSync` from the request to its visible result. The library sync itself is
 * mocked, so the tests see only what the runner does around it: how often it syncs, whether it
 * resets the store's flags, and which toast it ends with. The KOReader part is not mocked and
 * talks to a local test server.
 */
import { expect, it, onTestFinished, vi } from "vitest";
import { ConfigService } from "@/kit/settings/configService";
import { koreader, serviceRecords } from "@/services/integrations/outsideServices";
import { DatabaseService } from "@/services/records/databaseService";
import { syncLibrary } from "@/services/sync/syncLibrary";
import { setToastDisplay } from "@/services/toast";
import { useManagerStore } from "@/stores/managerStore";
import { requestSync, startSync } from "@/stores/requestSync";
import { startKOReaderServer } from "../../../test/servers/koreader";
import { storeSettings } from "../../../test/settings";
import { connectTestDrive } from "../../../test/testDrive";
import { testBook } from "../../../test/testRecords";
import { runRequestedSync } from "./syncRunner";

// Vitest lifts this above the imports, so the runner gets the mock too. Without an implementation
// it returns undefined, which the runner takes as a sync that went well.
vi.mock("@/services/sync/syncLibrary");

it("runs another sync when one was asked for meanwhile, since the first may have read the changes too early", async () => {
  connectTestDrive();
  // The empty user names no data source of the server, so `beforeSync` finds no conflict with the
  // local one.
  useManagerStore.setState({ isAuthed: true, fetchUserInfo: async () => ({}) as never });
  // Asked for twice during the first sync, which makes one more.
  vi.mocked(syncLibrary).mockImplementationOnce(async () => {
    // Both requests arrive while the first sync runs and are taken together by one `takeRepeat`.
    // The implementation holds for one call only, so the second sync asks for nothing and the loop
    // ends at two.
    startSync();
    requestSync();
  });
  startSync();
  await runRequestedSync();
  expect(syncLibrary).toHaveBeenCalledTimes(2);
  expect(useManagerStore.getState().refreshing).toBe(false);
});

it.each([
  ["fails", "KOReader is out of order"],
  ["lacks the book", "Synchronization successful (KOReader)"],
])("reports a position that is not taken because the KOReader server %s", async (reason, told) => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  const shown: string[] = [];
  setToastDisplay({ show: ({ text }) => shown.push(text), hide: () => {} });
  const server = await startKOReaderServer();
  onTestFinished(server.stop);
  const login = { serverUrl: server.url, username: "ann", password: "secret" };
  await serviceRecords.write("koReaderSyncConfig", await koreader.verifyAndBuildKOReaderSyncConfig(login));
  await DatabaseService.saveRecord(testBook({ key: "1" }), "books");
  ConfigService.setObjectConfig("1", { xpath: "here", timestamp: 1 }, "recordLocation");
  ConfigService.setObjectConfig("1", { document: "one" }, "koreaderBooks");
  storeSettings({ isEnableKoReaderSync: "yes" });
  useManagerStore.setState({ isAuthed: true });
  // The fault hits only requests whose path contains "progress". In the other case the server does
  // not know "one", the document stored above for book "1".
  if (reason === "fails") server.fault = ({ path }) => (path.includes("progress") ? "fail" : undefined);
  else server.strange.add("one");
  startSync();
  await runRequestedSync();
  // `runRequestedSync` does not wait for the KOReader sync, so the last toast has to be polled
  // for.
  await vi.waitFor(() => expect(shown.at(-1)).toContain(told));
});
