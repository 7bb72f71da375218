// A server whose answers never end: a small packed beginning that unpacks on and on.

import { once } from "node:events";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { pipeline } from "node:stream/promises";
import { createGzip } from "node:zlib";

export async function startFlood() {
  let open = 0;
  const server = createServer((_request, response) => {
    open++;
    response.writeHead(200, { "Content-Encoding": "gzip" });
    const zeros = Buffer.alloc(1 << 20);
    const body = async function* () {
      for (;;) yield zeros;
    };
    pipeline(body, createGzip({ level: 1 }), response)
      .catch(() => {})
      .finally(() => open--);
  });
  server.listen(0, "127.0.0.1");
  await once(server, "listening");
  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}/`,
    /** How many answers are still on their way. */
    open: () => open,
    stop: () => {
      server.closeAllConnections();
      server.close();
    },
  };
}
