/*
 * Runs the OPDS client against small HTTP servers that the tests start themselves, and gives feed
 * texts straight to the parser where no request matters. Most of the network tests get a catalogue
 * server from `start`, together with a login whose saved address is that server, so that the
 * client may send it the password. Where a test needs a page or a refusal of its own, it starts a
 * second server with a handler. Servers are stopped through `onTestFinished`, which also runs when
 * an expectation fails.
 */
import { expect, it, onTestFinished } from "vitest";
import { cacheDirectory, files } from "@/device/storage/files";
import { startSmallServer } from "../../../test/servers/frame";
import { opdsLogin, startOpdsServer } from "../../../test/servers/opds";
import { getDownloadLinks, getLinkFormat, getLinkName } from "./downloadLinks";
import { parseOPDSFeed } from "./feed";
import { buildSearchUrl, downloadBook, fetchOPDSFeed, findCatalog } from "./opdsClient";

async function start(scheme?: "Basic" | "Digest") {
  const server = await startOpdsServer(new Uint8Array(50_000), scheme);
  onTestFinished(server.stop);
  return { server, auth: { url: server.url, ...opdsLogin } };
}

it.each(["Basic", "Digest"] as const)(
  "logs in with %s after a redirect, and resolves links against the final URL",
  async (scheme) => {
    const { server, auth } = await start(scheme);
    const root = await fetchOPDSFeed(server.url, auth);
    expect(root.entries).toMatchObject([
      { isNavigation: true, links: [{ href: `${server.url}/opds/novels` }] },
    ]);
    // The query is trimmed before it is encoded, so the outer spaces vanish while the inner ones
    // become "%20".
    expect(await buildSearchUrl(root, " war & peace ", auth)).toBe(
      `${server.url}/opds/find/war%20%26%20peace/1`,
    );
    // The request is repeated only once with credentials. The second 401 is returned as the reply,
    // and the client turns it into an error that carries the status.
    await expect(fetchOPDSFeed(server.url, { ...auth, password: "wrong" })).rejects.toMatchObject({
      status: 401,
    });
  },
);

it("finds a catalogue by its host alone", async () => {
  const { server, auth } = await start();
  const host = server.url.replace("http://", "");
  // Answers with a web page everywhere except at "/opds" and "/library/opds". A page is no feed,
  // and that failure makes `findCatalog` try the address with "/opds" below it.
  const page = await startSmallServer(({ url }) => ({
    body: /^(\/library)?\/opds$/.test(url.pathname)
      ? "<feed><title>Books</title></feed>"
      : "<html><title>Books</title></html>",
  }));
  onTestFinished(page.stop);
  const found = (url: string) => findCatalog({ ...auth, url });
  expect(await found(host)).toBe(server.url);
  // A slash typed at the end is kept, as servers may treat the two addresses differently.
  expect(await found(`${host}/opds/`)).toBe(`${server.url}/opds/`);
  expect(await found(page.url.replace("http://", ""))).toBe(`${page.url}/opds`);
  expect(await found(`${page.url}/library/`)).toBe(`${page.url}/library/opds`);
  // The top-level domain "example" is reserved, so nothing answers there. The address must come
  // back as typed instead of causing an error.
  expect(await found("https://away.example/feed")).toBe("https://away.example/feed");
});

it("refuses a feed whose elements would fill the memory", async () => {
  // The error must keep its own code: only parse errors are replaced by the message about invalid
  // XML.
  const feed = parseOPDSFeed(`<feed>${"<a/>".repeat(1_000_000)}</feed>`, "http://books.example");
  await expect(feed).rejects.toMatchObject({ code: "tooLarge" });
});

it("takes entries within each other for one book, which would be read for minutes otherwise", async () => {
  // Only the outermost of the 300 entries is taken, and it finds the link of the innermost, since
  // links are searched at any depth. The empty entry beside them shows that siblings still count
  // separately.
  const inner = `${"<entry>".repeat(300)}<link href="a"/>${"</entry>".repeat(300)}`;
  const { entries } = await parseOPDSFeed(`<feed>${inner}<entry/></feed>`, "http://books.example/");
  expect(entries).toMatchObject([{ links: [{ href: "http://books.example/a" }] }, { links: [] }]);
});

it("sends the password to no other host", async () => {
  const { server, auth } = await start();
  const logins: unknown[] = [];
  // Notes the login of each request and replies 401, the status that would make the client send
  // the password to its own catalogue.
  const stranger = await startSmallServer(({ headers }) => {
    logins.push(headers.authorization);
    return { status: 401 };
  });
  onTestFinished(stranger.stop);
  await expect(fetchOPDSFeed(`${server.url}/?to=${stranger.url}`, auth)).rejects.toMatchObject({
    status: 401,
  });
  // Here host and port are the same, but the saved address has HTTPS and the request goes over
  // plain HTTP. Only the opposite change, from HTTP to HTTPS, is accepted.
  await expect(
    fetchOPDSFeed(stranger.url, { ...auth, url: stranger.url.replace("http", "https") }),
  ).rejects.toMatchObject({ status: 401 });
  // Two entries for two fetches also prove that neither request was repeated after the 401.
  expect(logins).toEqual([undefined, undefined]);
});

it("leaves no file after an interrupted download", async () => {
  const { server, auth } = await start();
  const path = files.join(cacheDirectory, "book.epub");
  server.fault = () => "cutFile";
  await expect(downloadBook(`${server.url}/opds/get`, path, auth, () => {})).rejects.toThrow();
  // The rejection alone would not show this, as part of the book may have been written before the
  // connection broke.
  expect((await files.info(path)).exists).toBe(false);
});

it.each([
  [
    "a login page",
    "epub",
    "<?xml version='1.0'?><!-- --><!DOCTYPE html>\n<html><title>Sign in</title></html>",
    false,
  ],
  ["a book that a script sends as a page", "epub", "PK\u0003\u0004", true],
  ["a page that is the book", "html", "<html><title>Dune</title></html>", true],
])("tells whether it has got the book: %s", async (_, format, body, isBook) => {
  // The content type is the same in all cases, so only the file's extension and its first bytes
  // can decide. The login page is recognized behind an XML declaration and a comment, "PK" begins
  // a ZIP file and not markup, and a book saved as "html" is accepted without a look at its
  // content.
  const server = await startSmallServer(() => ({ headers: { "content-type": "text/html" }, body }));
  onTestFinished(server.stop);
  const path = files.join(cacheDirectory, `got.${format}`);
  const download = downloadBook(server.url, path, { url: server.url, username: "", password: "" }, () => {});
  expect(await download.then(() => true).catch(() => false)).toBe(isBook);
  expect((await files.info(path)).exists).toBe(isBook);
});

it.each([
  ["an error page", "<html><head><title>Bad gateway</title></head></html>"],
  ["broken XML", "<feed><entry></feed>"],
  ["entities", '<!DOCTYPE feed [<!ENTITY a "aaaa"><!ENTITY b "&a;&a;">]><feed><title>&b;</title></feed>'],
  ["nothing", ""],
])("rejects %s as an invalid feed", async (_, text) => {
  // The error page is well-formed and fails only because it has neither a feed nor an entry. It
  // has to give the same message as text that the parser refuses.
  await expect(parseOPDSFeed(text, "http://books.example/")).rejects.toThrow("Invalid XML response");
});

it("lists the download links in supported formats", async () => {
  // The first link is known by its type, the second only by its extension, because of the charset.
  // The third has no supported format, and the fourth is no acquisition in spite of its extension.
  const links = [
    ["", "a", "application/pdf"],
    ["/open-access", "b.EPUB", "application/epub+zip; charset=utf-8"],
    ["", "c", "audio/mpeg"],
    ["/subscribe", "d.epub", ""],
  ].map(
    ([kind, href, type]) =>
      `<a:link rel="http://opds-spec.org/acquisition${kind}" href="${href}" type="${type}"/>`,
  );
  // The root is a single entry without a feed, with prefixed names. Its "related" link alone would
  // make it a navigation entry, but the acquisition links take precedence.
  const text = `<a:entry xmlns:a="atom" xmlns:d="http://purl.org/dc/terms/"><a:title>«Dune».</a:title><d:issued>1965</d:issued>${links.join("")}<a:link rel="related" href="e"/></a:entry>`;
  const { entries } = await parseOPDSFeed(text, "http://books.example/");
  expect(entries).toMatchObject([{ title: "Dune", pubDate: "1965", isNavigation: false }]);
  expect(entries.flatMap(getDownloadLinks).map(getLinkFormat)).toEqual(["pdf", "epub"]);
});

it("tells links of the same format apart by their titles", async () => {
  const link = (type: string, title: string) =>
    `<link rel="http://opds-spec.org/acquisition" href="${title}" type="${type}" title="${title}"/>`;
  const epub = "application/epub+zip";
  // "EPUB3" already contains the format, "no images" needs it added, and "Print" is not shown
  // because there is just one PDF.
  const links = [link(epub, "EPUB3"), link(epub, "no images"), link("application/pdf", "Print")].join("");
  const { entries } = await parseOPDSFeed(
    `<entry><title>Dune</title>${links}</entry>`,
    "http://books.example/",
  );
  const shown = entries.flatMap(getDownloadLinks);
  expect(shown.map((each) => getLinkName(each, shown))).toEqual(["EPUB3", "EPUB (no images)", "PDF"]);
});
