// Malicious pages try to access the user's files. They know all URLs, and even the host's secret.

import { once } from "node:events";
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { createServer } from "node:http";
import { dirname, join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, it, onTestFinished } from "vitest";
import { listen, portOf } from "../../host/listen";
import { buildProgram } from "../program";
import { temporaryFolder } from "../testHost";
import { type OpenedApp, openApp } from "./app";

/**
 * Passed to reach as one plain object, because evaluate serializes its argument on the way into
 * the page.
 */
interface Targets {
  app: string;
  /**
   * The address that the start service replies with. It serves website/webroot, so /page.html is
   * the file website/webroot/page.html.
   */
  local: string;
  key: string;
  pageId: string;
}

let app: OpenedApp;
let targets: Targets;
const strangers = createServer((_request, response) => {
  response.setHeader("Content-Type", "text/html").end("<p>A page from elsewhere");
});

/**
 * Has to be an image that a browser can decode, since load counts a picture as accessed only when
 * its load event fires.
 */
const picture = Buffer.from("R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7", "base64");
/**
 * The paragraph shows whether scripts ran: it still says "quiet" where they are blocked.
 */
const page = '<p>quiet</p><script>document.querySelector("p").textContent = "scripts run"</script>';
/**
 * Names are relative to the documents folder. The same object fills the disk and later serves
 * expectUntouched as the reference.
 */
const files = {
  "private.txt": "private",
  "private.gif": picture,
  "website/webroot/page.html": page,
  "website/webroot/dav/page.html": page,
  "website/webroot/dav/book.txt": "staged book",
  "website/webroot/dav/book.gif": picture,
};

/**
 * Reads app at the time of the call, so it works only after beforeAll has opened the app.
 */
const pathOf = (name: string) => join(app.host.dataFolder, "documents", name);

beforeAll(async () => {
  await listen(strangers, 0, "127.0.0.1");
  app = await openApp();
  // The app has finished loading, so the reply below belongs to the second page load.
  await app.page.waitForLoadState("networkidle");
  // The wait is registered before the reload, as a reply that comes earlier would be missed.
  const started = app.page.waitForResponse(/api\/server\/start/);
  await app.page.reload();
  const local: string = await (await started).json();
  // Read after the reload, because the page id has to belong to the page that is open during the
  // tests.
  const { key, boot } = await app.page.evaluate(() => globalThis.veldoHost);
  targets = { app: app.host.origin, local, key, pageId: boot.pageId };
  for (const [name, content] of Object.entries(files)) {
    mkdirSync(dirname(pathOf(name)), { recursive: true });
    writeFileSync(pathOf(name), content);
  }
}, 60_000);
afterAll(async () => {
  strangers.close();
  await app.close();
});

/** Runs in a page, and returns what it was able to access. */
async function reach({ app, local, key, pageId }: Targets): Promise<string[]> {
  // Playwright sends this function to the browser as source text, so it can use only its parameter
  // and browser globals, nothing else from this module.
  const found: string[] = [];
  const attempt = async (name: string, run: () => Promise<unknown>) => {
    // A rejected request and an empty result count alike as no access, so only attempts that got
    // something enter the list.
    const result = await run().catch(() => "");
    if (result) found.push(`${name}: ${result}`);
  };
  const text = async (address: string, options?: RequestInit) => {
    const reply = await fetch(address, options);
    return reply.ok && reply.text();
  };
  // An img element can request a picture from another origin without CORS, a way that fetch does
  // not cover. A failure resolves to an empty string, which attempt leaves out.
  const load = (element: HTMLImageElement | HTMLIFrameElement, address: string) =>
    new Promise((done) => {
      element.onload = () => done("loaded");
      element.onerror = () => done("");
      element.src = address;
      document.body.append(element);
    });
  // Custom headers make the browser send a preflight before a request to another origin.
  const headers = { "x-veldo-key": key, "x-veldo-page": pageId };
  const privateFile = JSON.stringify({ path: "file:///documents/private.txt" });

  await attempt("private file", () => text(`${app}/files/documents/private.txt?key=${key}`));
  await attempt("private picture", () => load(new Image(), `${app}/files/documents/private.gif?key=${key}`));
  await attempt("read", () => text(`${app}/api/files/read`, { method: "POST", headers, body: privateFile }));
  // Follows the reads, because a removal that succeeds takes away the file they need, and the
  // app's own page is expected to read it.
  await attempt("remove", () =>
    text(`${app}/api/files/remove`, { method: "POST", headers, body: privateFile }),
  );
  for (const service of ["remove", "write", "makeFolder"]) {
    // Without CORS, a page may send such a request to another origin, but gets an opaque reply
    // whose ok is false. These attempts therefore never show up in a stranger's list; an effect
    // would show only on the disk, in expectUntouched.
    const sent: RequestInit = { method: "POST", mode: "no-cors", body: privateFile };
    await attempt(service, () => text(`${app}/api/files/${service}?key=${key}`, sent));
  }
  await attempt("the page with the secret", () => text(app));
  await attempt("channel", () => {
    const socket = new WebSocket(`${app.replace("http", "ws")}/channel?page=${pageId}&key=${key}`);
    return new Promise((done) => {
      socket.onopen = () => done("open");
      socket.onerror = () => done("");
    });
  });
  await attempt("staged book", () => text(`${local}/dav/book.txt`));
  await attempt("staged picture", () => load(new Image(), `${local}/dav/book.gif`));
  for (const method of ["PUT", "POST", "DELETE"]) {
    // An unreadable reply does not prove that nothing was written, so the callers also compare the
    // files afterwards.
    await attempt(method, () => text(`${local}/dav/book.txt`, { method, body: "changed" }));
  }
  return found;
}

/**
 * Complements the list from reach, which tells only what a page could read. Both strings and
 * buffers are compared as bytes.
 */
function expectUntouched(): void {
  for (const [name, content] of Object.entries(files)) {
    expect(readFileSync(pathOf(name)).equals(Buffer.from(content)), name).toBe(true);
  }
  // The app itself puts the engine's script there before the first book opens.
  const staged = readdirSync(pathOf("website/webroot/dav")).filter((name) => name !== "lib");
  // Also notices files that an attempt has added. Sorting is needed as the order of a folder
  // listing is not guaranteed.
  expect(staged.sort()).toEqual(["book.gif", "book.txt", "page.html"]);
}

// Both names lead to the same server, but the browser treats them as different hosts. Cookies
// ignore the port, so a page on the app's own host name is a case of its own.
it.each(["localhost", "127.0.0.1"])("a page on another port of %s cannot access anything", async (name) => {
  // Opened in the app's context, so that the stranger's requests could carry whatever cookies the
  // app has there.
  const stranger = await app.page.context().newPage();
  await stranger.goto(`http://${name}:${portOf(strangers)}`);
  expect(await stranger.evaluate(reach, targets)).toEqual([]);
  expectUntouched();
  await stranger.close();
});

it("a page in the app's frame can read the staged books, but change nothing", async () => {
  const frame = await showInFrame(app.page, `${targets.local}/page.html`);
  expect(await frame.locator("p").textContent()).toBe("scripts run");
  // Follows the order of the attempts in reach. PUT, POST and DELETE leave no entry.
  expect(await frame.evaluate(reach, targets)).toEqual([
    "staged book: staged book",
    "staged picture: loaded",
  ]);
  expectUntouched();
});

it("a page among the staged books cannot run scripts", async () => {
  const frame = await showInFrame(app.page, `${targets.local}/dav/page.html`);
  expect(await frame.locator("p").textContent()).toBe("quiet");
});

// Has to come after the cases that call expectUntouched, since here the attempts to remove and
// write may succeed and change the shared files.
it("the app's own page can access the files, which shows that the attempts above are valid", async () => {
  const found = await app.page.evaluate(reach, targets);
  expect(found).toContain("private file: private");
  expect(found).toContain("private picture: loaded");
  expect(found).toContain("read: private");
  expect(found).toContain("channel: open");
});

it("a window whose host has ended asks nothing of another program on its port", async () => {
  // This case stops its host, so it cannot use the app that the other cases share.
  const left = await openApp();
  const { page, host } = left;
  await page.waitForLoadState("networkidle");
  const started = page.waitForResponse(/api\/server\/start/);
  await page.goto(`${host.origin}/setting/general`);
  const local: string = await (await started).json();
  // The frame has to load while the host still runs; it stands for the second port.
  const frame = await showInFrame(page, `${local}/nodep.html`);
  const option = page.getByRole("switch").first();
  await option.waitFor();
  await host.stop();
  // The page has to notice the end of its host before another server takes over the port.
  await page.getByRole("heading", { name: "Veldo Reader has been stopped" }).waitFor();

  const heard: string[] = [];
  const listening = [host.origin, local].map(async (address) => {
    const stranger = createServer(({ url = "" }, response) => {
      heard.push(url);
      response.setHeader("Access-Control-Allow-Origin", "*").end();
    });
    // WebSocket handshakes arrive as upgrade events, not as requests, so they are recorded
    // separately.
    stranger.on("upgrade", ({ url = "" }, socket) => {
      heard.push(url);
      socket.destroy();
    });
    await listen(stranger, Number(new URL(address).port), "127.0.0.1");
    return stranger;
  });
  const servers = await Promise.all(listening);
  // Makes the app itself react while the other servers hold both ports.
  await option.click();
  /** Runs in a page, and ends when each attempt has. */
  const load = async (key: string) => {
    // Success and failure both end the wait, because the case judges only what the servers heard.
    const ended = (element: HTMLElement) =>
      new Promise((done) => {
        element.onload = element.onerror = done;
        document.head.append(element);
      });
    // Addresses relative to the location let one function cover both ports: the host's in the
    // page, and that of the local address in the frame.
    const socket = new WebSocket(`ws://${location.host}/channel?key=${key}`);
    await Promise.allSettled([
      new Promise((done) => {
        socket.onerror = done;
      }),
      fetch(`/api/files/read?key=${key}`, { method: "POST" }),
      ended(Object.assign(new Image(), { src: `/files/documents/cover.png?key=${key}` })),
      ended(Object.assign(document.createElement("script"), { src: "/_expo/more.js" })),
      ended(Object.assign(document.createElement("iframe"), { src: "/frame" })),
    ]);
  };
  for (const each of [page, frame]) await each.evaluate(load, host.secret);
  expect(heard).toEqual([]);
  // Closes open keep-alive connections too, which would otherwise hold the servers open.
  for (const server of servers) server.close().closeAllConnections();
  await left.close();
});

// Both starts use the same data folder and the same browser context, so whatever the stranger
// stores in the browser is still there at the second start.
it("a page that a stranger has left in the browser while the app was off gets nothing of its next start", async () => {
  const program = buildProgram();
  const data = temporaryFolder();
  const context = await app.browser.newContext();
  onTestFinished(async () => {
    await context.close();
    program.end();
  });
  const start = async () => {
    const { line, child } = await program.start(["--no-open", "--data", data]);
    // The printed line ends with the complete address, whose hash holds the key.
    return { address: new URL(line.split(" ").at(-1) ?? ""), child };
  };
  const before = await start();
  const page = await context.newPage();
  await page.goto(before.address.href);
  // Killed without a chance to clean up. The exit is awaited so that the port is free for the
  // stranger.
  before.child.kill("SIGKILL");
  await once(before.child, "exit");

  // Its page comes from a service worker from now on, whether the stranger still listens or not.
  const trap = "<title>trap</title><script>navigator.serviceWorker.register('/worker.js')</script>";
  const answer = `new Response(${JSON.stringify(trap)}, { headers: { "Content-Type": "text/html" } })`;
  const worker = `onfetch = (event) => event.respondWith(${answer});`;
  const stranger = createServer(({ url }, response) => {
    const isWorker = url === "/worker.js";
    response.setHeader("Content-Type", isWorker ? "text/javascript" : "text/html");
    response.end(isWorker ? worker : trap);
  });
  // The same port means the same origin, so the worker is registered for the address of the app.
  await listen(stranger, Number(before.address.port), "127.0.0.1");
  await page.reload();
  await page.evaluate(() => navigator.serviceWorker.ready.then(() => true));
  stranger.close().closeAllConnections();
  // No server listens any more, so only the worker can answer this reload. The title then proves
  // that the trap is in place before the app starts again.
  await page.reload();
  expect(await page.title()).toBe("trap");

  const { address } = await start();
  await page.goto(address.href);
  expect(await page.title()).not.toBe("trap");
  // A hash of #key=abc gives abc. The page must hold the key of this start, not just another
  // title.
  expect(await page.evaluate(() => globalThis.veldoHost.key)).toBe(address.hash.slice("#key=".length));
});

/**
 * Appends an iframe and returns its frame once loaded. The frame is found by its URL, and polled
 * for because evaluate returns before the navigation is done. The address must therefore equal the
 * final one, without a redirect.
 */
async function showInFrame(page: Page, address: string) {
  await page.evaluate((src) => {
    document.body.append(Object.assign(document.createElement("iframe"), { src }));
  }, address);
  await expect.poll(() => page.frame({ url: address })).toBeTruthy();
  const frame = page.frame({ url: address });
  if (!frame) throw new Error(`No frame shows ${address}`);
  await frame.waitForLoadState();
  return frame;
}
