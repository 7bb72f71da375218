// Opens a port. Browsers take `localhost` for both addresses of the loopback and try `::1` first: if this program held
// only one of the two, another user of the computer could listen on the other, and would get what is meant for the app.

import { once } from "node:events";
import { createServer, type Server, type Socket } from "node:net";

/** Addresses that this computer's own programs reach as `localhost`, and the one that has to be held with each. */
const twins: Record<string, string | undefined> = {
  "127.0.0.1": "::1",
  "0.0.0.0": "::1",
  "::1": "127.0.0.1",
  localhost: "::1",
};

/** Listens at each of the addresses, or at none. `orAnother`: when the port is taken, any free one will do. */
export async function listen(
  server: Server,
  port: number,
  address: string | readonly string[],
  orAnother = false,
): Promise<void> {
  const [first = "localhost", ...others] = typeof address === "string" ? [address] : address;
  const twin = twins[first];
  if (twin) others.push(twin);
  const beside: Server[] = [];
  try {
    for (const other of others) {
      const opened = await listenBeside(server, beside[0] ? portOf(beside[0]) : port, other);
      if (opened) beside.push(opened);
    }
    // Any free port may turn out to be taken on the other address.
    await started(server, beside[0] ? portOf(beside[0]) : port, first === "localhost" ? "127.0.0.1" : first);
  } catch (error) {
    for (const opened of beside) opened.close();
    if (!hasCode(error, "EADDRINUSE") || !(orAnother || port === 0)) throw error;
    return listen(server, 0, address);
  }
  server.once("close", () => {
    for (const opened of beside) opened.close();
  });
  // For example too many open files, which may be over at the next request.
  for (const open of [server, ...beside])
    open.on("error", (error) => console.error("Server error:", error.message));
}

/** Hands its connections to `server`. Undefined where the computer has no such address: then nobody can listen there. */
async function listenBeside(server: Server, port: number, address: string): Promise<Server | undefined> {
  const options = { allowHalfOpen: true, noDelay: true };
  const second = createServer(options, (socket: Socket) => server.emit("connection", socket));
  try {
    await started(second, port, address);
    return second;
  } catch (error) {
    if (hasCode(error, "EADDRNOTAVAIL", "EAFNOSUPPORT")) return undefined;
    throw error;
  }
}

async function started(server: Server, port: number, address: string): Promise<void> {
  const listening = once(server, "listening");
  server.listen(port, address);
  await listening;
}

export const hasCode = (error: unknown, ...codes: string[]): boolean =>
  error instanceof Error && "code" in error && codes.includes(String(error.code));

export function portOf(server: Server): number {
  const address = server.address();
  if (!address || typeof address === "string") throw new Error("The server does not listen");
  return address.port;
}
