/*
 * Runs the configuration that `getDavConfig` writes in a real lighttpd, and asks it over HTTP what
 * each side lets through. One server with a temporary folder is started once and shared by the
 * tests: the local port is asked with the secret in the path, the network port with the code in a
 * header. Uploads and logged tries stay from one test to the next. Without the program the tests
 * are skipped.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { request } from "node:http";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, expect, it } from "vitest";
import { programOf } from "../../../scripts/debianPackages.mjs";
import { freePort, startRealServer } from "../../../test/servers/realServer";
import { getDavConfig, guessersIn } from "./davConfig";

const secret = "a-secret";
const lighttpd = programOf("lighttpd");

async function start() {
  const home = mkdtempSync(join(tmpdir(), "lighttpd-"));
  const write = (path: string, text: string) => {
    mkdirSync(join(home, path, ".."), { recursive: true });
    writeFileSync(join(home, path), text);
  };
  // Each file holds its own path as its text, so a reply shows which file was served.
  for (const path of ["web/page.html", "web/dav/staged.html", "books/a book.pdf", "outside.html"])
    write(path, path);
  write("web/upload/index.html", "upload page");
  write("web/upload/dav/earlier.txt", "an earlier book");
  mkdirSync(join(home, "parts"));
  const networkPort = await freePort();
  const log = join(home, "wrong.log");
  const root = join(home, "web");
  const rules = getDavConfig(
    { secret, root, lent: { book: join(home, "books") } },
    {
      port: networkPort,
      root: join(root, "upload"),
      code: "ABCD2345",
      extensions: ["epub", "txt"],
      log,
      refused: ["127.0.0.2"],
    },
  );
  const server = await startRealServer((port) => {
    // What the phone's server writes before the rules that it is given.
    const standard = `
      server.document-root = "${root}"
      server.bind = "127.0.0.1"
      server.upload-dirs = ("${home}/parts")
      server.port = ${port}
      index-file.names += ("index.html")`;
    // The rules begin with a line break, so they can follow the last line directly.
    writeFileSync(join(home, "server.conf"), standard + rules);
    return [lighttpd ?? "lighttpd", "-D", "-f", join(home, "server.conf")];
  });
  const earlier = () => readFileSync(join(root, "upload/dav/earlier.txt"), "utf8");
  return {
    ...server,
    networkPort,
    earlier,
    log: () => readFileSync(log, "utf8"),
    uploads: () => readdirSync(join(root, "upload/dav")),
  };
}

const server = lighttpd ? await start() : null;
afterAll(() => server?.stop());

const ask = async (port: number | undefined, path: string, init?: RequestInit) => {
  const reply = await fetch(`http://127.0.0.1:${port}${path}`, init);
  return { status: reply.status, text: await reply.text(), headers: reply.headers };
};

it.skipIf(!lighttpd)("shows the app's files to its own pages, and to nobody else", async () => {
  const read = (path: string, init?: RequestInit) => ask(server?.port, path, init);
  const page = await read(`/${secret}/page.html?width=1`);
  expect(page).toMatchObject({ status: 200, text: "web/page.html" });
  expect(page.headers.get("content-type")).toBe("text/html");
  expect(page.headers.get("cache-control")).toBe("no-store");
  expect(page.headers.get("content-security-policy")).toBeNull();
  // What a book brings has no scripts there.
  expect((await read(`/${secret}/dav/staged.html`)).headers.get("content-security-policy")).toBe("sandbox");
  // The file's text is "books/a book.pdf"; counted from 0, its bytes 2 to 5 are "oks/".
  const part = await read(`/${secret}/lent/book/a%20book.pdf`, { headers: { range: "bytes=2-5" } });
  expect(part).toMatchObject({ status: 206, text: "oks/" });

  // The secret must match in case too, an encoded slash must not lead out of the lent folder, and
  // this side can only be read. Whether the server denies a path or finds nothing there does not
  // matter, so 403 and 404 both pass.
  const refused = [
    read("/"),
    read("/page.html"),
    read(`/A-SECRET/page.html`),
    read(`/${secret}/lent/book/..%2f..%2foutside.html`),
    read(`/${secret}/page.html`, { headers: { "sec-fetch-site": "cross-site" } }),
    read(`/${secret}/dav/new.html`, { method: "PUT", body: "new" }),
    read(`/${secret}/page.html`, { method: "DELETE" }),
  ];
  for (const { status } of await Promise.all(refused)) expect([403, 404]).toContain(status);
});

it.skipIf(!lighttpd)(
  "takes books and manifests from those who know the code, and gives nothing back",
  async () => {
    const right = { authorization: `Basic ${btoa("veldo:ABCD2345")}` };
    const send = async (method: string, path: string, headers: HeadersInit = right) => {
      // Only PUT has a body here; `fetch` rejects one with GET.
      const body = method === "PUT" ? "a book" : undefined;
      return (await ask(server?.networkPort, path, { method, headers, body })).status;
    };
    expect((await ask(server?.networkPort, "/")).text).toBe("upload page");
    expect(await send("OPTIONS", "/dav/")).toBe(200);
    expect(await send("PUT", "/dav/1-2.epub")).toBe(201);
    expect(await send("PUT", "/dav/1-2.json")).toBe(201);
    // The rules add "If-None-Match: *" to an upload that they let in, so a PUT onto a file that
    // exists fails with 412 and leaves its text as it was.
    expect(await send("PUT", "/dav/earlier.txt")).toBe(412);
    expect(server?.earlier()).toBe("an earlier book");
    // The first has one wrong character in the code and the second has no code. The others know
    // the code, and fail by extension, encoded slash, folder, method or the local side's path.
    const refused = [
      send("OPTIONS", "/dav/", { authorization: `Basic ${btoa("veldo:ABCD2346")}` }),
      send("PUT", "/dav/3.epub", {}),
      send("PUT", "/dav/3.html"),
      send("PUT", "/dav/..%2f3.epub"),
      send("PUT", "/index.html"),
      send("GET", "/dav/1-2.epub"),
      send("PROPFIND", "/dav/"),
      send("DELETE", "/dav/1-2.epub"),
      send("GET", `/${secret}/page.html`),
    ];
    expect(new Set(await Promise.all(refused))).toEqual(new Set([403]));
    expect(server?.uploads()).toEqual(["1-2.epub", "1-2.json", "earlier.txt"]);
  },
);

it.skipIf(!lighttpd)("tells who has tried ten wrong codes, and refuses whom it is told to", async () => {
  // Node's `request` can choose the address that it calls from, so one computer plays several
  // callers.
  const attempt = (code: string, localAddress = "127.0.0.1") =>
    new Promise<number>((done, fail) => {
      const options = { method: "OPTIONS", localAddress, auth: `veldo:${code}` };
      const sent = request(`http://127.0.0.1:${server?.networkPort}/dav/`, options, (reply) => {
        reply.resume();
        done(reply.statusCode ?? 0);
      });
      sent.on("error", fail).end();
    });
  const guessers = () => guessersIn(server?.log() ?? "", { code: "ABCD2345" });
  for (let guess = 0; guess < 9; guess++) await attempt(`WRONG${guess}`, "127.0.0.3");
  // Nobody can put the blame on another one.
  for (let guess = 0; guess < 12; guess++) await ask(server?.networkPort, "/127.0.0.4");
  expect(guessers()).toEqual([]);
  expect(await attempt("WRONG9", "127.0.0.3")).toBe(403);
  // Polled, so that the tenth entry may reach the log a little after the reply.
  await expect.poll(guessers).toEqual(["127.0.0.3"]);

  const written = server?.log().length;
  expect(await attempt("ABCD2345", "127.0.0.2")).toBe(403);
  expect(await attempt("WRONG", "127.0.0.2")).toBe(403);
  expect(server?.log().length).toBe(written);
  expect(await attempt("ABCD2345")).toBe(200);
});
