// The phone's adapters over Debian's lighttpd, in the place of the one that the system's module runs.

import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import {
  cpSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import { createServer } from "node:http";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { fileURLToPath, pathToFileURL } from "node:url";
import { afterEach, expect, it, vi } from "vitest";
import { programOf } from "../../../scripts/debianPackages.mjs";
import { listen } from "../../../test/servers/frame";
import { freePort } from "../../../test/servers/realServer";

/**
 * Without the program both tests are skipped.
 */
const lighttpd = programOf("lighttpd");
const home = mkdtempSync(join(tmpdir(), "phone-"));

/** Like the system's module, it runs one server, and fails when a port is taken. */
class StaticServer {
  /**
   * Static, as the limit of one server holds for all instances together.
   */
  static running: ChildProcess | null = null;
  origin = "";
  port: number;

  constructor(private readonly options: { fileDir: string; port: number; extraConfig: string }) {
    this.port = options.port;
  }

  async start(): Promise<string> {
    if (StaticServer.running) throw new Error("Another server runs");
    // Port 0 asks for any free one; the number found is kept in the instance.
    this.port ||= await freePort();
    this.origin = `http://127.0.0.1:${this.port}`;
    const standard = `
      server.document-root = "${this.options.fileDir}"
      server.bind = "127.0.0.1"
      server.upload-dirs = ("${home}")
      server.port = ${this.port}
      index-file.names += ("index.html")`;
    writeFileSync(join(home, "server.conf"), standard + this.options.extraConfig);
    // `-D` keeps lighttpd in the foreground, so the exit of this child is the exit of the server.
    const child = spawn(lighttpd ?? "", ["-D", "-f", join(home, "server.conf")], { stdio: "ignore" });
    StaticServer.running = child;
    // The root is forbidden; whoever has taken the port says something else.
    while ((await fetch(this.origin).catch(() => null))?.status !== 403) {
      // A taken port makes lighttpd exit; without this check the loop would go on asking the other
      // server forever.
      if (child.exitCode !== null) {
        StaticServer.running = null;
        throw new Error("The port is taken");
      }
      await pause(20);
    }
    return this.origin;
  }

  async stop(): Promise<void> {
    const child = StaticServer.running;
    StaticServer.running = null;
    // The port is free only after the exit, and the next start may want it at once.
    if (child?.kill()) await once(child, "exit");
  }

  addStateListener() {}
}

vi.mock("@dr.pogodin/react-native-static-server", () => ({ default: StaticServer, STATES: {} }));
vi.mock("expo-network", () => ({ getIpAddressAsync: async () => "127.0.0.1" }));
vi.mock("expo-crypto", () => {
  let count = 0;
  // The first id ends the local server's address, which the first test checks; later ones differ:
  // `id-2`, `id-3`.
  return { randomUUID: () => (count++ === 0 ? "a-secret" : `id-${count}`) };
});
vi.mock("expo-file-system", () => ({
  File: class {
    readonly path: string;
    constructor(address: string) {
      // Decodes the address: `a%20b.pdf` is `a b.pdf` on the disk.
      this.path = fileURLToPath(address);
    }
    get exists() {
      return existsSync(this.path);
    }
    textSync = () => readFileSync(this.path, "utf8");
    delete = () => rmSync(this.path);
    copy = (to: string) => cpSync(this.path, to);
  },
}));
vi.mock("../storage/fileBytes.native", () => ({
  copyFile: async (source: { copy: (to: string) => void }, to: string) => source.copy(to),
}));
vi.mock("../storage/wholeFiles.native", () => ({
  // Hands over a plain path instead of an open part, which the mocked `copyFile` above takes as
  // its target.
  writeWhole: async (address: string, write: (part: string) => void) =>
    write(address.replace("file:///", `${home}/`)),
}));
vi.mock("../storage/addresses.native", () => {
  const real = (address: string) => address.replace("file:///", `${pathToFileURL(home)}/`);
  return {
    documentDirectory: "file:///documents/",
    cacheDirectory: "file:///cache/",
    ownAddress: real,
    readableAddress: async (address: string) => real(address),
    plainPath: fileURLToPath,
  };
});

/**
 * Imported here and not at the top, because the mock of the server module needs `StaticServer`,
 * which has to exist by then.
 */
const { LocalServer, lendFile } = await import("./localServer.native");
const { startTransferServer } = await import("./transferServer.native");

// `storage` lies in neither documents nor cache, so a file there counts as another app's.
for (const folder of ["documents/book", "documents/web/upload/dav", "cache/temp", "storage"])
  mkdirSync(join(home, folder), { recursive: true });
writeFileSync(join(home, "documents/web/page.html"), "page");
writeFileSync(join(home, "documents/web/upload/index.html"), "upload page");
writeFileSync(join(home, "documents/book/a b.pdf"), "book");
writeFileSync(join(home, "storage/other.pdf"), "other app's book");

const text = async (url: string) => (await fetch(url)).text();
const root = "file:///documents/web";
const upload = { root: `${root}/upload`, code: "CODE", extensions: ["txt"] };

// A fresh instance can stop the server, since the adapters share one. This also ends a transfer
// that a test has left open.
afterEach(() => new LocalServer({ root }).stop());

it.skipIf(!lighttpd)("takes books from the network while the app's pages keep their address", async () => {
  const url = await new LocalServer({ root }).start();
  expect(url).toMatch(/^http:\/\/127\.0\.0\.1:\d+\/a-secret$/);
  expect(await text((await lendFile("file:///documents/book/a%20b.pdf")).url)).toBe("book");
  await expect(lendFile("file:///documents/book/none.pdf")).rejects.toMatchObject({ code: "missing" });
  // The file is outside the lent folders, so a copy is made, which the borrower removes below.
  const { url: foreign, copy = "" } = await lendFile("file:///storage/other.pdf");
  expect(await text(foreign)).toBe("other app's book");
  rmSync(copy.replace("file:///", `${home}/`));

  const [first, second] = [new AbortController(), new AbortController()];
  const options = { ...upload, port: await freePort() };
  const earlier = startTransferServer(options, first.signal, () => {});
  // The abort comes before the first start has finished. Its late clean-up must not take away the
  // network side of the second.
  first.abort();
  // The screen was left and opened again at once.
  const address = await startTransferServer(options, second.signal, () => {});
  await earlier;
  expect(await text(address)).toBe("upload page");
  const headers = { authorization: `Basic ${btoa("veldo:CODE")}` };
  expect((await fetch(`${address}/dav/1.txt`, { method: "PUT", body: "new", headers })).status).toBe(201);
  expect(readdirSync(join(home, "documents/web/upload/dav"))).toEqual(["1.txt"]);
  expect(await text(`${url}/page.html`)).toBe("page");

  // Ten wrong codes: then the right one does not help either.
  const attempt = async (code: string) => {
    const init = { method: "OPTIONS", headers: { authorization: `Basic ${btoa(`veldo:${code}`)}` } };
    // While the server restarts a request may fail; the null lets the poll below go on.
    return (await fetch(`${address}/dav/`, init).catch(() => null))?.status;
  };
  expect(await attempt("CODE")).toBe(200);
  for (let guess = 0; guess < 10; guess++) await attempt(`WRONG${guess}`);
  // The log is looked at once a second and new rules need a restart, so the refusal comes late:
  // 403, though the code is right.
  await expect.poll(() => attempt("CODE"), { timeout: 20_000 }).toBe(403);
  // The refusal covers `dav`, not the upload page.
  expect(await text(address)).toBe("upload page");

  second.abort();
  await expect.poll(() => text(address).catch(() => "closed")).toBe("closed");
  // Closing restarts the server without its network side, so the local page may be gone for a
  // moment but returns at its old address.
  await expect.poll(() => text(`${url}/page.html`).catch(() => "")).toBe("page");
});

it.skipIf(!lighttpd)("goes to another port when one is taken", async () => {
  const other = createServer((_request, response) => response.end("other"));
  const taken = await listen(other);
  const url = await new LocalServer({ root }).start();
  expect(await text(`${url}/page.html`)).toBe("page");
  // The first port fails as `other` holds it, so the next one is tried. The text of the page tells
  // the two servers apart.
  const address = await startTransferServer(
    { ...upload, port: taken },
    new AbortController().signal,
    () => {},
  );
  expect(await text(address)).toBe("upload page");
  expect(await text(`${url}/page.html`)).toBe("page");
  other.close();
});
