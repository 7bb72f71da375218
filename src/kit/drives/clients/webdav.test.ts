/*
 * Puts the WebDAV client through the shared drive contract, and then through replies that a
 * well-behaved server would not give. For the latter, `serve` starts a small server for a single
 * test and returns it with a drive that points to it. The test's answer function decides on each
 * request, `listing` builds the XML, and `next` the header that leads to a further page. What
 * counts is the list of names, a rejection, or the addresses in `server.requests`.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { describeDriveContract, writeLocal } from "../../../../test/drives/contract";
import { type SmallReply, type SmallRequest, startSmallServer } from "../../../../test/servers/frame";
import { SyncUtil } from "../syncUtil";

describeDriveContract("webdav", {
  more: {
    "makes every level of the user's folder, which browsing then shows": async ({ server, connect }) => {
      // The additional slashes must not turn into empty path segments. The upload has to make `my
      // books`, `deep` and `book` one after another.
      const record = { ...server.record, url: `${server.record.url}/`, dir: "/my books/deep/" };
      await writeLocal("book", "1.epub", Buffer.from("text"));
      expect(await connect(record).uploadFile("1.epub", "1.epub", "book")).toBe(true);
      const picker = connect({ ...record, baseFolder: "" });
      expect((await picker.listFiles("")).sort()).toEqual(["VeldoReader", "my books"]);
      expect(await picker.listFiles("/my books/deep/book")).toEqual(["1.epub"]);
    },
  },
});

async function serve(answer: (request: SmallRequest) => SmallReply | Promise<SmallReply>, patience = 10) {
  vi.spyOn(console, "error").mockImplementation(() => {});
  const server = await startSmallServer(answer);
  onTestFinished(() => server.stop());
  // The folder `book` is therefore at `/old/D/book/`, the path that the listings below repeat.
  const record = { url: `${server.url}/old`, dir: "D", username: "u", password: "p" };
  return { server, drive: new SyncUtil("webdav", record, { pace: 0, patience }) };
}

const listing = (...paths: string[]) =>
  `<multistatus xmlns="DAV:">${paths.map((path) => `<response><href>${path}</href></response>`).join("")}</multistatus>`;

test.each([
  ["a relative address", () => "/new/", "/new/D/book/"],
  ["another host", (url: URL) => `http://localhost:${url.port}/new/`, "/old/D/book/"],
])("a redirect to %s", async (_name, location, asked) => {
  const { server, drive } = await serve(({ method, url }) =>
    method === "HEAD"
      ? { status: 301, headers: { location: location(url) } }
      : { status: 207, body: listing() },
  );
  await drive.listFiles("book");
  // The relative redirect replaces `/old` with `/new`. The other names a different host, so the
  // client stays with `/old`, although the port leads to the same server.
  expect(server.requests).toEqual(["HEAD /old", `PROPFIND ${asked}`]);
});

// The 14 characters cut from the half listing are `</multistatus>`: both entries are complete, and
// only the missing end shows that more may have followed.
test.each([
  ["a sign-in page", "<html><body>Welcome to our hotel</body></html>"],
  ["half a listing", listing("/old/D/book/", "/old/D/book/1.epub").slice(0, -14)],
  ["nothing", ""],
])("%s is no empty folder", async (_name, body) => {
  const { drive } = await serve(() => ({ body }));
  await expect(drive.listFiles("book")).rejects.toThrow();
});

/**
 * The first link has another `rel` and another host. It has to be skipped, not followed or taken
 * for a failure.
 */
const next = (address: string) => ({ link: `<https://a.example/>; rel="index", <${address}>; rel="next"` });

test("a listing goes on where the server says, and only there", async () => {
  // What each address answers: its names, and the address of the next page.
  const { server, drive } = await serve(({ method, url }) => {
    if (method === "HEAD") return {};
    // `/old/D/gap/` splits into an empty text, `old`, `D`, `gap` and an empty text, so the folder
    // is the last but one.
    const [folder = "", page = "1"] = [
      url.pathname.split("/").at(-2),
      url.searchParams.get("page") ?? undefined,
    ];
    const paged = (names: string[], link: string) => ({
      status: 207,
      body: listing(`/old/D/${folder}/`, ...names.map((name) => `/old/D/${folder}/${name}`)),
      headers: link ? next(link) : {},
    });
    const last = page === "3";
    switch (folder) {
      case "whole":
        // A folder's last page may hold one folder of its own name.
        return paged(last ? ["whole"] : [`${page}.epub`], last ? "" : `?page=${Number(page) + 1}`);
      // Page 3 leads back to `?page=1`, which differs from the first address but brings no new
      // entry. That ends the listing without an error.
      case "round":
        return paged(
          [`${page}.epub`],
          last ? "?page=1" : `${server.url}/old/D/round/?page=${Number(page) + 1}`,
        );
      case "itself":
        return paged(["1.epub"], url.pathname);
      // Page 2 lists nothing but the folder itself, and reading must go on to page 3.
      case "gap":
        return paged(page === "2" ? [] : [`${page}.epub`], last ? "" : `?page=${Number(page) + 1}`);
      // The address changes while the entries stay the same, so the rest is out of reach and the
      // listing fails.
      case "stuck":
        return paged(["1.epub"], `?page=${Number(page) + 1}`);
      case "lost":
        return page === "1" ? paged(["1.epub"], "?page=2") : { status: 404 };
      case "fails":
        return page === "1" ? paged(["1.epub"], "?page=2") : { status: 500 };
      default:
        return paged(["1.epub"], `http://localhost:${url.port}/old/D/elsewhere/?page=2`);
    }
  });
  expect(await drive.listFiles("whole")).toEqual(["1.epub", "2.epub", "whole"]);
  expect((await drive.listFiles("round")).sort()).toEqual(["1.epub", "2.epub", "3.epub"]);
  expect(await drive.listFiles("gap")).toEqual(["1.epub", "3.epub"]);
  expect(await drive.listFiles("itself")).toEqual(["1.epub"]);
  for (const folder of ["stuck", "lost", "fails", "elsewhere"]) {
    await expect(drive.listFiles(folder), folder).rejects.toThrow();
  }
  // The next page is on another host, and the client has to give up before it sends a request
  // there.
  expect(server.requests.filter((request) => request.includes("elsewhere"))).toHaveLength(1);
});

test("a folder may take longer to list than a server to answer", async () => {
  const { drive } = await serve(async ({ method }) => {
    // Only the listing is slow. The client sends it without a time limit, unlike the HEAD request
    // before it.
    if (method === "PROPFIND") await new Promise((resolve) => setTimeout(resolve, 700));
    return { status: 207, body: listing("/old/D/book/", "/old/D/book/1.epub") };
  }, 0.1);
  expect(await drive.listFiles("book")).toEqual(["1.epub"]);
});

test("names that would leave their folder are not listed", async () => {
  // Decoded, these are the folder itself, a path that climbs two levels, `..`, a name with a line
  // break, and a name whose percent sign is no escape and stays as it is.
  const names = ["", "..%2F..%2Fconfig%2Fbooks.db", "%2E%2E", "a%0Ab", "100%.epub"];
  const { drive } = await serve(() => ({ body: listing(...names.map((name) => `/inner/book/${name}`)) }));
  expect(await drive.listFiles("book")).toEqual(["100%.epub"]);
});
