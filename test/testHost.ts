// Starts a real device host on a temporary folder, for tests of code that uses the device layer.

import { cpSync, mkdtempSync, rmSync } from "node:fs";
import { networkInterfaces, tmpdir } from "node:os";
import { join } from "node:path";
import { WebSocket } from "ws";
import { unpackBoot } from "../host/entrance";
import { type Host, startHost } from "../host/host";

export interface TestHost extends Host {
  dataFolder: string;
}

/** Without the second address of `localhost` there is nobody to keep out. */
export const hasIPv6 = Object.values(networkInterfaces()).some((all) =>
  all?.some(({ address }) => address === "::1"),
);

export function temporaryFolder(): string {
  return mkdtempSync(join(tmpdir(), "veldo-test-"));
}

const project = join(import.meta.dirname, "..");

export function startTestHost(
  dataFolder = temporaryFolder(),
  assetFolder = join(project, "assets"),
  port = 0,
  accountServer?: string,
  page: string | URL = join(project, "dist"),
): Promise<TestHost> {
  const folders = { dataFolder, page, assetFolder };
  return startHost({ ...folders, port, accountServer: async () => accountServer }).then((host) => ({
    ...host,
    dataFolder,
  }));
}

/** Does what the script in the page's head does before the app starts. */
export async function enterHost({ origin, secret }: Host, isTakingOver = false): Promise<void> {
  const reply = await fetch(`${origin}/api/boot${isTakingOver ? "?take" : ""}`, {
    method: "POST",
    headers: { "x-veldo-key": secret },
  });
  const boot = unpackBoot(await reply.text());
  globalThis.veldoHost = { address: origin, key: secret, boot };
  Object.assign(globalThis, { WebSocket: BrowserSocket });
}

/** Unlike Node's, a browser's WebSocket does not throw if the connection fails. */
class BrowserSocket extends WebSocket {
  constructor(address: string) {
    super(address);
    this.on("error", () => {});
  }
}

/** Simulates a killed host: returns a copy of its data folder, because the running host still holds the original. */
export function copyOfData(host: Pick<TestHost, "dataFolder">): string {
  const folder = temporaryFolder();
  cpSync(host.dataFolder, folder, { recursive: true });
  return folder;
}

export async function endTestHost(host: TestHost): Promise<void> {
  await host.stop();
  rmSync(host.dataFolder, { recursive: true, force: true });
}
