// Opens a port. Browsers take `localhost` for both addresses of the loopback and try `::1` first: if this program held
// only one of the two, another user of the computer could listen on the other, and would get what is meant for the app.

import { randomInt } from "node:crypto";
import { once } from "node:events";
import { createServer, type ListenOptions, type Server, type Socket } from "node:net";
import { platform } from "node:os";

/**
 * For servers that browsers visit. Cookies hold for all ports of a computer, so anybody on it can make them as large as
 * browsers allow, 180 of 4 KB: with Node's usual limit they would lock people out.
 */
export const forBrowsers = { maxHeaderSize: 1024 * 1024 };

/** Addresses that this computer's own programs reach as `localhost`, and the one that has to be held with each. */
const twins: Record<string, string | undefined> = {
  "127.0.0.1": "::1",
  "0.0.0.0": "::1",
  "::1": "127.0.0.1",
  localhost: "::1",
};

/** How many new ports are tried. Somebody who holds most of them could otherwise choose the one that is left. */
const ATTEMPTS = 100;

/** Systems give out ports in an order, and the app must not come back to one where a stranger's page may be kept. */
const newPort = (): number => randomInt(32_768, 65_536);

/**
 * Listens at each of the addresses, or at none. Port 0 is a new one. `orAnother`: when the port is taken, a new one will
 * do, too.
 */
export async function listen(
  server: Server,
  port: number,
  address: string | readonly string[],
  orAnother = false,
): Promise<void> {
  const ports = port === 0 || orAnother ? Array.from({ length: ATTEMPTS }, newPort) : [];
  if (port !== 0) ports.unshift(port);
  for (const [at, each] of ports.entries()) {
    try {
      return await listenAt(server, each, address);
    } catch (error) {
      if (at === ports.length - 1 || !isTaken(error)) throw error;
    }
  }
}

async function listenAt(server: Server, port: number, address: string | readonly string[]): Promise<void> {
  const [first = "localhost", ...others] = typeof address === "string" ? [address] : address;
  const twin = twins[first];
  if (twin) others.push(twin);
  const beside: Server[] = [];
  try {
    for (const other of others) beside.push(await listenBeside(server, port, other));
    await started(server, { port, host: first === "localhost" ? "127.0.0.1" : first });
  } catch (error) {
    for (const opened of beside) opened.close();
    throw error;
  }
  server.once("close", () => {
    for (const opened of beside) opened.close();
  });
  // For example too many open files, which may be over at the next request.
  for (const open of [server, ...beside])
    open.on("error", (error) => {
      if (!isMissing(error) && !isTaken(error)) console.error("Server error:", error.message);
    });
}

/** Hands its connections to `server`. */
async function listenBeside(server: Server, port: number, address: string): Promise<Server> {
  const options = { allowHalfOpen: true, noDelay: true };
  const second = createServer(options, (socket: Socket) => {
    if (socket.localAddress === address) server.emit("connection", socket);
    else socket.destroy();
  });
  if (await hold(second, port, address)) return second;
  const search = setInterval(() => {
    hold(second, port, address).then(
      (isHeld) => isHeld && clearInterval(search),
      (error) => {
        if (!isTaken(error)) return;
        clearInterval(search);
        server.emit(TAKEN);
      },
    );
  }, SEARCH_TIME);
  second.once("close", () => clearInterval(search));
  return second;
}

/**
 * A server's event: the computer has got the other address while it ran, and somebody else was faster there. What a
 * browser sends to `localhost` reaches him, keys included, so the program that has printed such an address must end.
 */
export const TAKEN = "taken";

const SEARCH_TIME = 100;

/**
 * Also holds an address that the computer does not have yet, and may get at any time, for example with a VPN that ends.
 * Linux gives nobody an address of a port that somebody holds at all addresses. False: only a later attempt can tell.
 */
async function hold(server: Server, port: number, address: string): Promise<boolean> {
  const hosts = address === "::1" && platform() === "linux" ? [address, "::"] : [address];
  for (const host of hosts) {
    try {
      await started(server, { port, host, ipv6Only: true });
      return true;
    } catch (error) {
      if (!isMissing(error)) throw error;
    }
  }
  return false;
}

/** Windows denies the ports that it has reserved. */
const isTaken = (error: unknown): boolean => hasCode(error, "EADDRINUSE", "EACCES");

/** The computer has no such address: nobody can listen there. */
const isMissing = (error: unknown): boolean => hasCode(error, "EADDRNOTAVAIL", "EAFNOSUPPORT");

async function started(server: Server, options: ListenOptions): Promise<void> {
  const listening = once(server, "listening");
  server.listen(options);
  await listening;
}

export const hasCode = (error: unknown, ...codes: string[]): boolean =>
  error instanceof Error && "code" in error && codes.includes(String(error.code));

export function portOf(server: Server): number {
  const address = server.address();
  if (!address || typeof address === "string") throw new Error("The server does not listen");
  return address.port;
}
