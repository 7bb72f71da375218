// For work on the app: passes requests for its page on to Expo's own server, which follows each change of the code.

import { request as ask, type IncomingMessage, type ServerResponse } from "node:http";
import { connect } from "node:net";
import type { Duplex } from "node:stream";
import { text } from "node:stream/consumers";

/** Expo's server refuses pages of other origins. */
const headersFor = (request: IncomingMessage, { host }: URL) => {
  const { origin: _, "accept-encoding": __, ...headers } = request.headers;
  return { ...headers, host };
};

/** `change` gets the page itself, but not its scripts and pictures. */
export function passOn(
  request: IncomingMessage,
  response: ServerResponse,
  server: URL,
  change: (page: string) => string,
): void {
  const { method, url = "/" } = request;
  const passed = ask(
    new URL(url, server),
    { method, headers: headersFor(request, server) },
    async (reply) => {
      const { "content-length": length, ...headers } = reply.headers;
      response.writeHead(reply.statusCode ?? 502, headers);
      if (headers["content-type"]?.startsWith("text/html")) response.end(change(await text(reply)));
      else reply.pipe(response);
    },
  );
  passed.on("error", (error) =>
    response.writeHead(502).end(`Expo's server does not answer: ${error.message}`),
  );
  request.pipe(passed);
}

/** The page's socket by which it hears of changes. */
export function passSocketOn(request: IncomingMessage, socket: Duplex, server: URL): void {
  const passed = connect(Number(server.port), server.hostname, () => {
    const headers = Object.entries(headersFor(request, server)).map(
      ([name, value]) => `${name}: ${value}\r\n`,
    );
    passed.write(`GET ${request.url} HTTP/1.1\r\n${headers.join("")}\r\n`);
    socket.pipe(passed).pipe(socket);
  });
  for (const [one, other] of [
    [socket, passed],
    [passed, socket],
  ] as const)
    one.on("error", () => other.destroy());
}
