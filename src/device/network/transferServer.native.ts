// Books from other devices of the network, on a phone. What `transferServer.ts` promises holds here too.

import { randomUUID } from "expo-crypto";
import { File } from "expo-file-system";
import { getIpAddressAsync } from "expo-network";
import { DeviceError } from "../deviceError";
import { cacheDirectory, ownAddress } from "../storage/addresses.native";
import { guessersIn, type NetworkSide } from "./davConfig";
import type { TransferServerOptions } from "./transferServer";
import { pathOf, serve } from "./webServer.native";

/** Milliseconds between two looks at who has tried wrong codes. */
const WATCH_TIME = 1_000;

/**
 * Adds a network side to the running local server rather than starting one of its own; `serve`
 * passes the settings in force and takes the new ones. A failure of any kind moves on to the next
 * port, and after the third the last error is thrown.
 */
export async function startTransferServer(
  { root, port, code, extensions }: TransferServerOptions,
  signal: AbortSignal,
  onEnd: () => void,
): Promise<string> {
  const address = await getIpAddressAsync();
  if (!address || address === "0.0.0.0")
    throw new DeviceError({ code: "unreachable", message: "This phone is in no Wi-Fi network" });
  const logName = `${cacheDirectory}wrong-codes-${randomUUID()}.log`;
  const log = new File(ownAddress(logName));
  let last: unknown;
  // Others may be in use.
  for (const at of [port, port + 1, port + 2]) {
    // This object is also the mark of the run: later changes compare it by identity, and `refused`
    // is updated in place.
    const network: NetworkSide & { onEnd: () => void } = {
      port: at,
      root: pathOf(root),
      code,
      extensions,
      log: pathOf(logName),
      refused: [],
      onEnd: () => signal.aborted || onEnd(),
    };
    try {
      await serve((now) => {
        if (!now) throw new DeviceError({ code: "other", message: "The local server does not run" });
        // An abort during the wait leaves the settings alone.
        return signal.aborted ? now : { ...now, network };
      });
    } catch (error) {
      last = error;
      continue;
    }
    const watching = setInterval(() => refuseGuessers(network, log), WATCH_TIME);
    const close = () => {
      clearInterval(watching);
      // A newer transfer may have put its own `network` there, which must stay.
      serve((now) => (now?.network === network ? { ...now, network: undefined } : now))
        .catch((error) => console.error("Server error:", error))
        .finally(() => log.exists && log.delete());
    };
    // An aborted signal fires no further event, so a listener added now would never run.
    if (signal.aborted) close();
    else signal.addEventListener("abort", close);
    return `http://${address}:${at}`;
  }
  throw last;
}

function refuseGuessers(network: NetworkSide & { onEnd: () => void }, log: File): void {
  const guessers = log.exists ? guessersIn(log.textSync(), network) : [];
  // The same number counts as no news, which spares a restart at every look.
  if (guessers.length === network.refused.length) return;
  network.refused = guessers;
  // The server reads its rules only when it starts.
  serve((now) => (now?.network === network ? { ...now } : now)).catch((error) => {
    console.error("Server error:", error);
    network.onEnd();
  });
}
