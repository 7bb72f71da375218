// Starts the app's modules afresh on a host, as a newly opened window does.

import { vi } from "vitest";
import { enterHost, type TestHost } from "./testHost";

export async function startApp<Modules>(host: TestHost, load: () => Promise<Modules>): Promise<Modules> {
  await enterHost(host);
  vi.resetModules();
  const { startHostChannel } = await import("../src/device/host/hostChannel");
  startHostChannel();
  return load();
}
