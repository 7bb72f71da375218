/*
 * Starts real hosts and tests them from outside: through the app's own modules, with plain HTTP
 * requests, over raw sockets and over a WebSocket. Entering a host leaves its boot data in
 * `globalThis.veldoHost`, which many checks read, and app modules are imported only once a host is
 * there to serve them. Hosts made by `start` are collected in one list, which is emptied after
 * each test.
 */
import { once } from "node:events";
import { chmodSync, mkdirSync, readdirSync, statSync, symlinkSync, writeFileSync } from "node:fs";
import { createServer, request as plainRequest } from "node:http";
import { connect } from "node:net";
import { join } from "node:path";
import { afterEach, expect, it, vi } from "vitest";
import { immensePng, makePng } from "../engine/test/makePng";
import { startApp } from "../test/startApp";
import {
  copyOfData,
  endTestHost,
  enterHost,
  startTestHost,
  type TestHost,
  temporaryFolder,
} from "../test/testHost";
import { DataFolderInUse } from "./dataStore";
import { listen, portOf } from "./listen";

const hosts: TestHost[] = [];

async function start(folder?: string): Promise<TestHost> {
  const host = await startTestHost(folder);
  hosts.push(host);
  return host;
}

afterEach(async () => {
  // `splice(0)` empties the list while handing over its hosts, so the next test does not end them
  // a second time.
  for (const host of hosts.splice(0)) await endTestHost(host);
});

it("has what it confirmed after it was killed", async () => {
  const host = await start();
  await enterHost(host);
  const { startHostChannel, saveChange } = await import("../src/device/host/hostChannel");
  startHostChannel();
  await saveChange({ kind: "text", name: "lang", text: "de" });
  for (let key = 0; key < 50; key++) {
    await saveChange({ kind: "entry", name: "syncRecord", key: `k${key}`, json: String(key) });
  }
  await saveChange({
    kind: "statement",
    table: "notes",
    sql: "DELETE FROM notes WHERE key = ?",
    values: ["1"],
  });

  // The first host is still running here and has not gone through `stop`, so the second one finds
  // only what was on the disk without an orderly end.
  const next = await start(copyOfData(host));
  await enterHost(next);
  expect(globalThis.veldoHost.boot.texts).toEqual({ lang: "de" });
  // An item's entries arrive as one string with a line for each: the keys k0 to k49 give 50 lines.
  expect(globalThis.veldoHost.boot.objects.syncRecord?.split("\n")).toHaveLength(50);
  const { callHost } = await import("../src/device/host/host");
  expect(await callHost("store/statements", { table: "notes" })).toMatchObject([{ values: ["1"] }]);
});

it("takes entries for an item that was empty, and what comes after them", async () => {
  const host = await start();
  const { saveChange } = await startApp(host, () => import("../src/device/host/hostChannel"));
  // The empty text comes first on purpose: the entry saved next under the same name must turn the
  // item into an object with lines.
  await saveChange({ kind: "text", name: "shelfList", text: "" });
  await saveChange({ kind: "entry", name: "shelfList", key: "a", json: "[]" });
  await enterHost(host, true);
  expect(globalThis.veldoHost.boot.objects).toMatchObject({ shelfList: '"a"\t[]' });
});

it("gives a text with a NUL back whole", async () => {
  const host = await start();
  const { saveChange } = await startApp(host, () => import("../src/device/host/hostChannel"));
  await saveChange({ kind: "text", name: "a", text: "before\0after" });
  await saveChange({ kind: "entry", name: "b", key: "k\0ey", json: "1" });
  await enterHost(host, true);
  expect(globalThis.veldoHost.boot).toMatchObject({
    texts: { a: "before\0after" },
    objects: { b: '"k\\u0000ey"\t1' },
  });
});

it("keeps what it makes from others, in a folder that they can look into", async () => {
  const folder = temporaryFolder();
  chmodSync(folder, 0o755);
  // SQLite accepts an empty file as a new database. As it exists with mode 644 before the host
  // starts, the host has to narrow the rights of a file that it did not create.
  writeFileSync(join(folder, "app.db"), "", { mode: 0o644 });
  await start(folder);
  // The mask 077 keeps the bits of group and others: 0644 & 0077 is 044, which is not zero and
  // would put the name in the list.
  expect(readdirSync(folder).filter((name) => statSync(join(folder, name)).mode & 0o077)).toEqual([]);
});

it("tells a stranger no secret, and shows one no staged file", async () => {
  const host = await start();
  await enterHost(host);
  expect(await (await fetch(host.origin)).text()).not.toContain(host.secret);
  const { LocalServer } = await import("../src/device/network/localServer");
  const served = join(host.dataFolder, "documents");
  writeFileSync(join(served, "book.txt"), "staged");
  // The link leads out of the served folder to the file in which the host stores its key.
  symlinkSync(join(host.dataFolder, "running.json"), join(served, "link.txt"));
  const address = await new LocalServer({ root: "file:///documents/" }).start();
  const statusOf = async (url: string | URL) => (await fetch(url)).status;
  expect(await statusOf(`${address}/book.txt`)).toBe(200);
  // A path that begins with a slash replaces the whole path of `address`, so this request lacks
  // what `start` put there and gets 403 for a file that exists.
  expect(await statusOf(new URL("/book.txt", address))).toBe(403);
  expect(await statusOf(`${address}/link.txt`)).toBe(404);
  const file = await fetch(`${host.origin}/files/documents/book.txt?key=${host.secret}`);
  expect(file.headers.get("content-security-policy")).toBe("sandbox");
});

it("gives the page no cover that would fill the memory", async () => {
  const host = await start();
  const folder = join(host.dataFolder, "documents", "cover");
  mkdirSync(folder, { recursive: true });
  writeFileSync(join(folder, "1.png"), makePng(300, 400));
  writeFileSync(join(folder, "2.png"), immensePng());
  const statusOf = async (name: string) =>
    (await fetch(`${host.origin}/files/documents/cover/${name}?key=${host.secret}`)).status;
  // `Promise.all` keeps the order of the names: an ordinary cover, one whose picture is too big,
  // and one that does not exist.
  expect(await Promise.all(["1.png", "2.png", "3.png"].map(statusOf))).toEqual([200, 422, 404]);
});

it("follows redirects, without the login to another server and never to itself", async () => {
  const host = await start();
  await enterHost(host);
  const { request } = await import("../src/device/network/http");
  // Redirects when the query has `to`; otherwise the reply tells which method and login arrived.
  // The base address is needed only because `url` is a bare path.
  const server = createServer(({ url = "", method, headers }, response) => {
    const to = new URL(url, "http://any").searchParams.get("to");
    if (to) response.writeHead(302, { location: to });
    response.end(`${method} ${headers.authorization}`);
  });
  await listen(server, 0, "127.0.0.1");
  const via = (to: string) =>
    request({
      url: `http://127.0.0.1:${portOf(server)}/?to=${to}`,
      method: "POST",
      headers: { authorization: "me" },
    });
  // A POST that is redirected with 302 goes on as GET. The origin stays the same here, so the
  // login goes along.
  expect(await (await via("/")).text()).toBe("GET me");
  expect(await (await via(`http://localhost:${portOf(server)}/`)).text()).toBe("GET undefined");
  // Both spellings reach the host itself, so refusing only the one in `origin` would not be
  // enough.
  for (const own of [host.origin, host.origin.replace("localhost", "127.0.0.1")]) {
    await expect(via(own)).rejects.toMatchObject({ code: "denied" });
  }
  server.close();
});

it("asks again when the browser drops a request, unless twice is not once", async () => {
  await enterHost(await start());
  // Without this, the import below could return modules that an earlier test has loaded.
  vi.resetModules();
  const { files } = await import("../src/device/storage/files");
  const dropped = new TypeError("Failed to fetch");
  // Only the next call fails; later ones go through to the real `fetch`, so a repeated request
  // succeeds.
  const sent = vi.spyOn(globalThis, "fetch").mockRejectedValueOnce(dropped);
  await files.write("file:///documents/a", "a");
  sent.mockRejectedValueOnce(dropped);
  // An append whose answer is lost may already have been carried out, and a repeat could add the
  // text twice. It therefore fails with the browser's error as its cause, while the write above
  // may be repeated without changing the result.
  await expect(files.append("file:///documents/a", "b")).rejects.toMatchObject({ cause: dropped });
  expect(await files.readText("file:///documents/a")).toBe("a");
  sent.mockRestore();
});

it("lets its page in with all the cookies that others can set for this computer", async () => {
  const host = await start();
  await enterHost(host);
  const { LocalServer } = await import("../src/device/network/localServer");
  const local = await new LocalServer({ root: "file:///documents/" }).start();
  writeFileSync(join(host.dataFolder, "documents", "book.txt"), "staged");
  // As many and as large as browsers keep.
  const cookie = Array.from({ length: 180 }, (_, at) => `c${at}=${"x".repeat(4_090)}`).join("; ");
  // The header has about 737,000 characters (180 cookies of some 4,096), far beyond the 16 KiB
  // that Node accepts by default. Both servers must allow for it.
  for (const address of [host.origin, `${local}/book.txt`]) {
    expect((await fetch(address, { headers: { cookie } })).status, address).toBe(200);
  }
});

it("gives a data folder to one host only", async () => {
  const host = await start();
  // The first host still holds its exclusive lock on `app.db`, so the second fails while opening
  // the store.
  await expect(startTestHost(host.dataFolder)).rejects.toBeInstanceOf(DataFolderInUse);
});

it("answers nobody but its own page", async () => {
  const host = await start();
  await enterHost(host);
  const good = { "x-veldo-key": host.secret, "x-veldo-page": globalThis.veldoHost.boot.pageId };
  // `fetch` does not let a caller choose these headers.
  const ask = (headers: Record<string, string>) =>
    new Promise<number>((done, fail) => {
      // The given headers come last and replace the good ones, so each call below differs from the
      // accepted request in one header.
      const options = { method: "POST", headers: { ...good, ...headers } };
      const sent = plainRequest(`${host.origin}/api/files/list`, options, (reply) => {
        // Discards the body; a reply that nobody reads would keep its connection busy.
        reply.resume();
        done(reply.statusCode ?? 0);
      });
      sent.on("error", fail);
      sent.end(JSON.stringify({ path: "file:///documents/" }));
    });
  // Shows that the request is accepted as it stands, so each refusal below comes from the header
  // that was changed.
  expect(await ask({})).toBe(200);
  expect(await ask({ "x-veldo-key": "guess" })).toBe(403);
  expect(await ask({ origin: "http://127.0.0.1:3456" })).toBe(403);
  expect(await ask({ "sec-fetch-site": "same-site" })).toBe(403);
  expect(await ask({ host: "rebound.example" })).toBe(421);
  expect(await ask({ "x-veldo-page": "an older window" })).toBe(409);
});

it("survives whatever a stranger sends", async () => {
  const host = await start();
  const { port } = new URL(host.origin);
  const upgrade = "Connection: Upgrade\r\nUpgrade: websocket\r\nOrigin: http://elsewhere.example";
  // Addresses that parsers throw on: `//` has no host name, a lone `%` is no escape, and `%E0%A4`
  // is a UTF-8 character cut short.
  for (const path of ["//", "/%", "/channel?key=%E0%A4"]) {
    for (const head of [upgrade, "Connection: close"]) {
      // A raw socket sends these paths as they are, where a client might correct or refuse them.
      const stranger = connect(Number(port), "127.0.0.1");
      stranger.write(`GET ${path} HTTP/1.1\r\nHost: localhost:${port}\r\n${head}\r\n\r\n`);
      // The socket has to be read to its end, or `close` would not come.
      await once(stranger.resume(), "close");
    }
  }
  await enterHost(host);
  expect(globalThis.veldoHost.boot.owned).toBe(true);
});

it("keeps every address below its folder", async () => {
  const host = await start();
  await enterHost(host);
  const { files } = await import("../src/device/storage/files");
  writeFileSync(join(host.dataFolder, "private"), "secret");
  symlinkSync(host.dataFolder, join(host.dataFolder, "documents", "link"));
  // Most of these would lead to a file that exists: decoded, `a%2f..%2f..%2fprivate` climbs from
  // `documents/a` to `private` in the data folder, and `link` gets there without any dots.
  const refused = [
    "file:///documents/../private",
    "file:///documents/%2e%2e/private",
    "file:///documents/a%2f..%2f..%2fprivate",
    "file:///documents/link/private",
    "file:///etc/passwd",
    "/etc/passwd",
  ];
  for (const address of refused) {
    await expect(files.readText(address), address).rejects.toThrow();
    await expect(files.write(address, "x"), address).rejects.toThrow();
  }
  // The top folder itself must stay, although what lies in it may be removed.
  await expect(files.remove("file:///documents/")).rejects.toMatchObject({ code: "denied" });
  await expect(files.write("file:///assets/x", "x")).rejects.toMatchObject({ code: "denied" });
});

it("tells a missing file from one that it cannot reach, and leaves no half file", async () => {
  const host = await start();
  await enterHost(host);
  const { files } = await import("../src/device/storage/files");
  // The space and the `#` would break an address if they were not encoded.
  const path = files.join("file:///documents/", "Ein Buch #1.txt");
  await files.write(path, "Größe");
  expect(await files.readText(path)).toBe("Größe");
  // The size counts bytes: five letters, of which `ö` and `ß` take two each in UTF-8, make 7.
  expect(await files.info(path, { md5: true })).toMatchObject({
    size: 7,
    md5: "d248453369cf82a6a64617f1357089c5",
  });
  expect((await files.info("file:///documents/none")).exists).toBe(false);
  await expect(files.readText("file:///documents/none")).rejects.toMatchObject({ code: "missing" });
  mkdirSync(join(host.dataFolder, "documents", "folder"));
  await expect(files.write("file:///documents/folder", "x")).rejects.toThrow();
  // Temporary files lie in the target's own folder, so one left by the failed write would show up
  // here.
  expect(readdirSync(join(host.dataFolder, "documents")).sort()).toEqual(["Ein Buch #1.txt", "folder"]);
});

it("lets one window own the library, and another take it over", async () => {
  const host = await start();
  await enterHost(host);
  const { WebSocket } = await import("ws");
  // Taken before the entries below replace `globalThis.veldoHost`, since the channel belongs to
  // the first page.
  const { boot, key, address } = globalThis.veldoHost;
  const first = new WebSocket(`${address.replace("http", "ws")}/channel?page=${boot.pageId}&key=${key}`);
  const heard: string[] = [];
  // It never answers, like a page that is busy with a large book.
  first.on("message", (data) => heard.push(String(data)));
  await new Promise((done) => first.once("open", done));

  // Entering without taking over leaves the library with the first window.
  await enterHost(host);
  expect(globalThis.veldoHost.boot.owned).toBe(false);
  // Listens before the takeover, because `close` may come while `enterHost` is still waiting.
  const closed = new Promise((done) => first.once("close", done));
  await enterHost(host, true);
  expect(globalThis.veldoHost.boot.owned).toBe(true);
  await closed;
  // The old window is told why it loses the library before its channel closes, and its silence
  // does not stop the takeover.
  expect(heard.at(-1)).toContain("taken");
});
