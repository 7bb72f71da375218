// Loads the app's modules anew and connects them to a host, like a newly opened window.

import { vi } from "vitest";
import { enterHost, type TestHost } from "./testHost";

export async function startApp<Modules>(host: TestHost, load: () => Promise<Modules>): Promise<Modules> {
  await enterHost(host);
  vi.resetModules();
  const { startHostChannel } = await import("../src/device/host/hostChannel");
  startHostChannel();
  return load();
}
