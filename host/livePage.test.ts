/*
 * Puts a small server in the place of the one that builds the page, and asks for a page, a script
 * and a socket through the host. The builder notes the headers that reach it, which shows what the
 * host passes on and what it holds back. Only the page may come back changed, with the key's
 * script in its head.
 */
import { createServer } from "node:http";
import { connect } from "node:net";
import { text } from "node:stream/consumers";
import { expect, it } from "vitest";
import { startTestHost } from "../test/testHost";
import { listen, portOf } from "./listen";

it("shows the page of the server that builds it, and tells that server no key", async () => {
  const asked: unknown[] = [];
  const builder = createServer((request, response) => {
    asked.push([request.url, request.headers.host, request.headers.origin]);
    const isPage = request.url === "/shelf";
    response.setHeader("Content-Type", isPage ? "text/html" : "text/javascript");
    // The script's text looks like the start of a page on purpose: it must come back without
    // anything added after `<head>`.
    response.end(isPage ? "<html><head></head></html>" : "<head>");
  });
  builder.on("upgrade", (request, socket) => socket.end(`changes of ${request.url}`));
  await listen(builder, 0, "127.0.0.1");
  const page = new URL(`http://localhost:${portOf(builder)}`);
  const host = await startTestHost(undefined, undefined, 0, undefined, page);

  // Sent as a browser would, yet the builder must see no origin at all, and its own host instead
  // of the app's.
  const headers = { origin: host.origin };
  expect(await (await fetch(`${host.origin}/shelf`, { headers })).text()).toMatch(
    /<head><script>.*veldo-key/s,
  );
  expect(await (await fetch(`${host.origin}/index.bundle?dev=true`)).text()).toBe("<head>");
  const seen = page.host;
  expect(asked).toEqual([
    ["/shelf", seen, undefined],
    ["/index.bundle?dev=true", seen, undefined],
  ]);
  const listenTo = (origin: string) => {
    // A bare socket, since `fetch` cannot ask for an upgrade.
    const socket = connect(Number(new URL(host.origin).port), "localhost");
    const head = `Host: ${new URL(host.origin).host}\r\nOrigin: ${origin}\r\nConnection: Upgrade`;
    socket.write(`GET /hot HTTP/1.1\r\n${head}\r\nUpgrade: websocket\r\n\r\n`);
    return text(socket);
  };
  expect(await listenTo(host.origin)).toBe("changes of /hot");
  // Another origin is cut off without a single byte, not even a status line.
  expect(await listenTo("https://stranger.example")).toBe("");
  await host.stop();
  builder.close();
});
