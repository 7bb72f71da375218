import { expect, it, vi } from "vitest";
import { syncLibrary } from "@/services/sync/syncLibrary";
import { useManagerStore } from "@/stores/managerStore";
import { requestSync, startSync } from "@/stores/requestSync";
import { connectTestDrive } from "../../../test/testDrive";
import { runRequestedSync } from "./syncRunner";

vi.mock("@/services/sync/syncLibrary");

it("runs another sync when one was asked for meanwhile, since the first may have read the changes too early", async () => {
  connectTestDrive();
  useManagerStore.setState({ isAuthed: true, fetchUserInfo: async () => ({}) as never });
  // Asked for twice during the first sync, which makes one more.
  vi.mocked(syncLibrary).mockImplementationOnce(async () => {
    startSync();
    requestSync();
  });
  startSync();
  await runRequestedSync();
  expect(syncLibrary).toHaveBeenCalledTimes(2);
  expect(useManagerStore.getState().refreshing).toBe(false);
});
