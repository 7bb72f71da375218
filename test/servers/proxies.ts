// Proxies that inject faults in front of real servers.

import { request as httpRequest } from "node:http";
import { connect, createServer, type Socket } from "node:net";
import {
  type Faulty,
  FILE_SIZE,
  type FrameOptions,
  listen,
  type SmallServer,
  startSmallServer,
} from "./frame";

/** Puts the fake servers' fault injection in front of a real HTTP server. The Host header is that of the proxy. */
export function startHttpProxy(port: number, options?: FrameOptions): Promise<SmallServer> {
  return startSmallServer(
    ({ method, url, headers, body }) =>
      new Promise((resolve, reject) => {
        const options = {
          host: "127.0.0.1",
          port,
          method,
          path: url.pathname + url.search,
          headers,
          agent: false,
        };
        const forwarded = httpRequest(options, (reply) => {
          const kept = Object.entries(reply.headers)
            .filter(([name]) => !["transfer-encoding", "connection"].includes(name))
            .map(([name, value]) => [name, String(value)]);
          const head = { status: reply.statusCode, headers: Object.fromEntries(kept) };
          reply.toArray().then((chunks) => resolve({ ...head, body: Buffer.concat(chunks) }), reject);
        });
        forwarded.on("error", reject).end(body);
      }),
    options,
  );
}

export type TcpProxy = Faulty & { port: number };

/**
 * Injects faults into other TCP protocols. Any data from the client counts as a request. "hang" swallows the rest of
 * the connection, "cutFile" closes it after `FILE_SIZE` bytes, and all other faults close it at once. `reword` can
 * change the server's replies.
 */
export async function startTcpProxy(
  port: number | (() => number),
  reword = (chunk: Buffer) => chunk,
): Promise<TcpProxy> {
  const sockets = new Set<Socket>();
  const server = createServer((client) => {
    const real = connect(typeof port === "number" ? port : port(), "127.0.0.1");
    const end = () => [client, real].map((socket) => socket.destroy());
    let fault = proxy.fault({ method: "CONNECT", path: "" });
    let passed = 0;
    for (const [from, to] of [
      [client, real],
      [real, client],
    ] as const) {
      sockets.add(from.setNoDelay());
      from.on("error", end).on("close", () => sockets.delete(from) && to.end());
      from.on("data", (chunk: Buffer) => {
        if (from === client && fault !== "hang") {
          proxy.requests.push("DATA");
          fault = proxy.fault({ method: "DATA", path: "" });
        }
        passed = fault === "cutFile" ? passed + chunk.length : 0;
        if (fault === undefined || (fault === "cutFile" && passed < FILE_SIZE))
          to.write(from === real ? reword(chunk) : chunk);
        else if (fault !== "hang") end();
      });
    }
  });
  const proxy: TcpProxy = {
    port: await listen(server),
    fault: () => undefined,
    requests: [],
    stop: async () => {
      for (const socket of sockets) socket.destroy();
      await new Promise((resolve) => server.close(resolve));
    },
  };
  return proxy;
}

/** FTP uses a separate connection for each file. These also pass through the proxy, one at a time. */
export async function startFtpProxy(port: number): Promise<TcpProxy> {
  let offered = 0;
  const data = await startTcpProxy(() => offered);
  const control = await startTcpProxy(port, (chunk) => {
    const [offer, dataPort] = /\(\|\|\|(\d+)\|\)/.exec(String(chunk)) ?? [];
    if (!offer) return chunk;
    offered = Number(dataPort);
    return Buffer.from(String(chunk).replace(offer, `(|||${data.port}|)`));
  });
  data.fault = (request) => control.fault(request);
  const { stop } = control;
  return Object.assign(control, { stop: async () => void (await Promise.all([stop(), data.stop()])) });
}
