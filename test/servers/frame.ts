// The base of the fake servers. Each provides a function that answers requests; the base can make any request fail,
// hang or break off.

import { createServer, type IncomingHttpHeaders, type IncomingMessage, type ServerResponse } from "node:http";
import type { AddressInfo, Server } from "node:net";

/**
 * - "fail", "refuse", "full", "busy": replies with status 500, 401, 507 or 429; the request has no effect.
 * - "hang": never replies; the request has no effect.
 * - "lose": executes the request, but closes the connection before the reply.
 * - "cut": closes the connection after half of an uploaded file, or else after half of the reply.
 * - "cutFile": like "cut", but only for bodies of at least `FILE_SIZE`, so that the requests before a transfer succeed.
 */
export type Fault = "fail" | "refuse" | "full" | "busy" | "hang" | "lose" | "cut" | "cutFile";

export const FILE_SIZE = 32_768;

export interface SmallRequest {
  method: string;
  /** The server's own origin, with the path and query of the request. */
  url: URL;
  headers: IncomingHttpHeaders;
  body: Buffer;
}

export interface SmallReply {
  status?: number;
  statusText?: string;
  headers?: Record<string, string>;
  /** Objects are sent as JSON. */
  body?: string | Uint8Array | object;
}

export interface Faulty {
  /** Called for each request; returns the fault to simulate. */
  fault: (request: { method: string; path: string }) => Fault | undefined;
  /** Method and path of all requests so far. */
  requests: string[];
  stop(): Promise<void>;
}

export interface SmallServer extends Faulty {
  url: string;
}

export interface FrameOptions {
  /** The service's own error replies, if they are more than a status. */
  faultReplies?: Partial<Record<keyof typeof statuses, SmallReply>>;
  /** Simulates a server that stores the received part of an interrupted upload. */
  keepsHalves?: boolean;
}

const statuses = { fail: 500, refuse: 401, full: 507, busy: 429 };

export async function startSmallServer(
  answer: (request: SmallRequest) => SmallReply | Promise<SmallReply>,
  options: FrameOptions = {},
): Promise<SmallServer> {
  async function serve(incoming: IncomingMessage, response: ServerResponse): Promise<void> {
    const { method = "GET", url: path = "/", headers } = incoming;
    small.requests.push(`${method} ${path}`);
    const fault = small.fault({ method, path });
    const body = Buffer.concat(await incoming.toArray());
    const request = { method, url: new URL(small.url + path), headers, body };
    const isCut = (size: number, least: number) =>
      (fault === "cut" && size >= least) || (fault === "cutFile" && size >= FILE_SIZE);

    if (fault === "hang") return;
    if (fault === "fail" || fault === "refuse" || fault === "full" || fault === "busy") {
      return send(response, options.faultReplies?.[fault] ?? { status: statuses[fault], body: fault });
    }
    if (isCut(body.length, method === "PUT" ? 1 : FILE_SIZE)) {
      if (options.keepsHalves) await answer({ ...request, body: firstHalf(body) });
      return void response.destroy();
    }
    const reply = await answer(request);
    if (fault === "lose") return void response.destroy();
    send(response, reply, (size) => isCut(size, 0));
  }

  const server = createServer((incoming, response) => {
    serve(incoming, response).catch((error) => send(response, { status: 500, body: String(error) }));
  });
  const small: SmallServer = {
    url: `http://127.0.0.1:${await listen(server)}`,
    fault: () => undefined,
    requests: [],
    stop: async () => {
      server.closeAllConnections();
      await new Promise((resolve) => server.close(resolve));
    },
  };
  return small;
}

/** Parses a multipart body into its parts, in order. Text fields have no file name. */
export async function formOf({ headers, body }: SmallRequest) {
  const type = { "content-type": String(headers["content-type"]) };
  const form = await new Response(new Uint8Array(body), { headers: type }).formData();
  // React Native's type of FormData, which applies in this project, is not iterable.
  const parts = form as unknown as Iterable<[string, string | File]>;
  return Promise.all(
    [...parts].map(async ([name, part]) => ({
      name,
      filename: typeof part === "string" ? "" : part.name,
      bytes: Buffer.from(await new Response(part).arrayBuffer()),
    })),
  );
}

/** Listens on a free port of the loopback interface, and returns the port. */
export function listen(server: Server): Promise<number> {
  return new Promise((resolve) => {
    server.listen(0, "127.0.0.1", () => resolve((server.address() as AddressInfo).port));
  });
}

function send(response: ServerResponse, reply: SmallReply, isCut = (_size: number) => false): void {
  const { status = 200, headers, body = "" } = reply;
  const isPlain = typeof body === "string" || body instanceof Uint8Array;
  const bytes = Buffer.from(isPlain ? body : JSON.stringify(body));
  const type = isPlain ? {} : { "content-type": "application/json" };
  response.writeHead(status, reply.statusText, { ...type, "content-length": bytes.length, ...headers });
  if (!isCut(bytes.length)) response.end(bytes);
  else if (bytes.length === 0) response.destroy();
  else response.write(firstHalf(bytes), () => response.destroy());
}

const firstHalf = (bytes: Buffer) => bytes.subarray(0, bytes.length >> 1);
