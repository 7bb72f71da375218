// Books from other devices of the network, on a phone. What `transferServer.ts` promises holds here too.

import { getIpAddressAsync } from "expo-network";
import { DeviceError } from "../deviceError";
import type { TransferServerOptions } from "./transferServer";
import { pathOf, serve } from "./webServer.native";

export async function startTransferServer(
  { root, port, code, extensions }: TransferServerOptions,
  signal: AbortSignal,
  onEnd: () => void,
): Promise<string> {
  const address = await getIpAddressAsync();
  if (!address || address === "0.0.0.0")
    throw new DeviceError({ code: "unreachable", message: "This phone is in no Wi-Fi network" });
  let last: unknown;
  // Others may be in use.
  for (const at of [port, port + 1, port + 2]) {
    const network = {
      port: at,
      root: pathOf(root),
      code,
      extensions,
      onEnd: () => signal.aborted || onEnd(),
    };
    const close = () => {
      serve((now) => (now?.network === network ? { ...now, network: undefined } : now)).catch((error) =>
        console.error("Server error:", error),
      );
    };
    try {
      await serve((now) => {
        if (!now) throw new DeviceError({ code: "other", message: "The local server does not run" });
        return signal.aborted ? now : { ...now, network };
      });
    } catch (error) {
      last = error;
      continue;
    }
    if (signal.aborted) close();
    else signal.addEventListener("abort", close);
    return `http://${address}:${at}`;
  }
  throw last;
}
