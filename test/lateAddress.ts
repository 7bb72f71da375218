// Runs in a network of its own, which gets IPv6 while a server is open, loses it, and gets it back. All the time a
// stranger tries to listen at the address that comes. Prints who answers there.

import { writeFileSync } from "node:fs";
import { createServer as createHttpServer } from "node:http";
import { createServer } from "node:net";
import { listen, portOf } from "../host/listen";

const setIPv6 = (isOn: boolean) =>
  writeFileSync("/proc/sys/net/ipv6/conf/all/disable_ipv6", isOn ? "0" : "1");

async function answerAt(address: string): Promise<string> {
  for (;;) {
    const reply = await fetch(address, { headers: { connection: "close" } }).catch(() => undefined);
    if (reply) return reply.text();
  }
}

async function run(): Promise<void> {
  setIPv6(false);
  const server = createHttpServer((_request, response) => response.end("own"));
  await listen(server, 0, "127.0.0.1");
  const port = portOf(server);
  const stranger = createServer((socket) => socket.end("HTTP/1.1 200 OK\r\n\r\nstranger"));
  const tryAgain = () => stranger.listen({ port, host: "::1" });
  stranger.on("error", () => setImmediate(tryAgain));
  tryAgain();
  for (const _time of ["first", "second"]) {
    setIPv6(true);
    console.log(await answerAt(`http://[::1]:${port}`));
    setIPv6(false);
  }
  process.exit();
}

void run();
