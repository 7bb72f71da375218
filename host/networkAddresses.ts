import { createSocket } from "node:dgram";
import { once } from "node:events";
import { networkInterfaces } from "node:os";

/**
 * This computer's addresses in the networks that it shares with others. The likeliest stands first: not that of a
 * tunnel or of a virtual machine's bridge.
 */
export async function networkAddresses(): Promise<string[]> {
  const all = Object.entries(networkInterfaces()).flatMap(([name, addresses = []]) =>
    addresses
      .filter(({ family, internal }) => family === "IPv4" && !internal)
      .map(({ address }) => ({
        address,
        isVirtual: /^(u?tun|tap|wg|ppp|docker|br-|veth|virbr|vmnet|vbox|tailscale|zt)/i.test(name),
      })),
  );
  const routed = await routedAddress().catch(() => "");
  const rank = ({ address, isVirtual }: (typeof all)[number]) =>
    (isVirtual ? 2 : 0) + (address === routed ? 0 : 1);
  return all.sort((a, b) => rank(a) - rank(b)).map(({ address }) => address);
}

/** The address from which the system would send to the outside. Nothing is sent. */
async function routedAddress(): Promise<string> {
  const probe = createSocket("udp4");
  try {
    probe.connect(9, "192.0.2.1");
    await once(probe, "connect");
    return probe.address().address;
  } finally {
    probe.close();
  }
}
