import { once } from "node:events";
import { readdirSync, readFileSync } from "node:fs";
import { type RequestListener, request, type Server, type ServerOptions } from "node:http";
import { connect } from "node:net";
import { join } from "node:path";
import { expect, it, onTestFinished, vi } from "vitest";
import { endTestHost, enterHost, startTestHost } from "../test/testHost";

const servers: Server[] = [];
// Node looks for requests that take too long, but only every 30 s.
vi.mock("node:http", async (load) => {
  const http = await load<typeof import("node:http")>();
  const createServer = (options: ServerOptions, listener: RequestListener) => {
    const server = http.createServer({ ...options, connectionsCheckingInterval: 5 }, listener);
    servers.push(server);
    return server;
  };
  return { ...http, createServer };
});

it("takes a backup that arrives slowly, but does not wait as long for headers", async () => {
  const host = await startTestHost();
  onTestFinished(() => endTestHost(host));
  await enterHost(host);
  const { address, key, boot } = globalThis.veldoHost;
  const headers = {
    "x-veldo-key": key,
    "x-veldo-page": boot.pageId,
    "x-veldo-data": JSON.stringify({ path: "file:///cache/backup.zip" }),
  };
  const upload = request(`${address}/api/files/write`, { method: "POST", headers });
  const answered = once(upload, "response");
  upload.write("first half, ");
  const folder = join(host.dataFolder, "cache");
  await expect.poll(() => readdirSync(folder).join()).toContain(".part");

  // From now on every limit that there is ends at once.
  for (const server of servers) {
    server.requestTimeout &&= 1;
    server.headersTimeout &&= 1;
  }
  const idler = connect(Number(new URL(address).port), "localhost").resume();
  idler.write("GET / HTTP/1.1\r\n");
  await once(idler, "close");

  upload.end("second half");
  const [reply] = await answered;
  expect(reply.statusCode).toBe(200);
  expect(readFileSync(join(folder, "backup.zip"), "utf8")).toBe("first half, second half");
});
