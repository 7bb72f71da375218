/*
 * Runs each check of the shared device contract as its own test, against a host started and
 * entered just before it and ended after it.
 */
import { afterEach, beforeEach, it } from "vitest";
import { deviceContract } from "../test/deviceContract";
import { endTestHost, enterHost, startTestHost, type TestHost } from "../test/testHost";

let host: TestHost;
beforeEach(async () => {
  host = await startTestHost();
  await enterHost(host);
});
afterEach(() => endTestHost(host));

it.each(Object.entries(deviceContract))("%s", async (_name, check) => {
  // Imported here because `beforeEach` has entered the host by then.
  const { files } = await import("../src/device/storage/files");
  const { archives } = await import("../src/device/storage/archives");
  const { secureStore } = await import("../src/device/storage/secureStore");
  await check({ files, archives, secureStore });
});
