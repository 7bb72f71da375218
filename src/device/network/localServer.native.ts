// The local server on a phone. What `localServer.ts` promises holds here too.

import { File } from "expo-file-system";
import { DeviceError } from "../deviceError";
import { cacheDirectory, ownAddress, readableAddress } from "../storage/addresses.native";
import { copyFile } from "../storage/fileBytes.native";
import { writeWhole } from "../storage/wholeFiles.native";
import type { Lent, LocalServerOptions } from "./localServer";
import { lentFolders, serve, serverAddress } from "./webServer.native";

/**
 * Instances hold only their options. The server itself belongs to `webServer.native`, so `stop` on
 * one instance ends what another has started.
 */
export class LocalServer {
  constructor(readonly options: LocalServerOptions) {}

  start(): Promise<string> {
    // This ignores the settings in force, so a transfer's `network` does not survive a new start.
    return serve(() => ({ ...this.options, port: 0 }));
  }

  async stop(): Promise<void> {
    await serve(() => null);
  }
}

export async function lendFile(path: string): Promise<Lent> {
  const server = serverAddress();
  if (!server) throw new DeviceError({ code: "other", message: "The local server does not run" });
  const real = await readableAddress(path);
  const file = new File(real);
  if (!file.exists) throw new DeviceError({ code: "missing", message: "There is no such file" });
  const lent = placeOf(real);
  if (lent) return { server, url: `${server}/lent/${lent}` };
  // Another app's file has no place that the server could reach.
  const name = `lent-${Date.now()}`;
  const copy = `${cacheDirectory}temp/${name}`;
  await writeWhole(copy, (part) => copyFile(file, part));
  // `cache` has to be the key of the cache folder in `lentFolders`, as this address does not come
  // from `placeOf`.
  return { server, url: `${server}/lent/cache/temp/${name}`, copy };
}

function placeOf(real: string): string | undefined {
  for (const [name, folder] of Object.entries(lentFolders)) {
    // Exactly one slash at the end keeps `/book` from matching `/books/a.pdf`. What follows it
    // stays percent-encoded, as a URL needs it.
    const start = `${ownAddress(folder).replace(/\/$/, "")}/`;
    if (real.startsWith(start)) return `${name}/${real.slice(start.length)}`;
  }
  return undefined;
}
