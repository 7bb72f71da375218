import { expect, onTestFinished, test, vi } from "vitest";
import { describeDriveContract, writeLocal } from "../../../../test/drives/contract";
import { type SmallReply, type SmallRequest, startSmallServer } from "../../../../test/servers/frame";
import { SyncUtil } from "../syncUtil";

describeDriveContract("webdav", {
  more: {
    "makes every level of the user's folder, which browsing then shows": async ({ server, connect }) => {
      const record = { ...server.record, url: `${server.record.url}/`, dir: "/my books/deep/" };
      await writeLocal("book", "1.epub", Buffer.from("text"));
      expect(await connect(record).uploadFile("1.epub", "1.epub", "book")).toBe(true);
      const picker = connect({ ...record, baseFolder: "" });
      expect((await picker.listFiles("")).sort()).toEqual(["VeldoReader", "my books"]);
      expect(await picker.listFiles("/my books/deep/book")).toEqual(["1.epub"]);
    },
  },
});

async function serve(answer: (request: SmallRequest) => SmallReply) {
  vi.spyOn(console, "error").mockImplementation(() => {});
  const server = await startSmallServer(answer);
  onTestFinished(() => server.stop());
  const record = { url: `${server.url}/old`, dir: "D", username: "u", password: "p" };
  return { server, drive: new SyncUtil("webdav", record, { pace: 0, patience: 10 }) };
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
  expect(server.requests).toEqual(["HEAD /old", `PROPFIND ${asked}`]);
});

test.each([
  ["a sign-in page", "<html><body>Welcome to our hotel</body></html>"],
  ["half a listing", listing("/old/D/book/", "/old/D/book/1.epub").slice(0, -14)],
  ["nothing", ""],
])("%s is no empty folder", async (_name, body) => {
  const { drive } = await serve(() => ({ body }));
  await expect(drive.listFiles("book")).rejects.toThrow();
});

test("names that would leave their folder are not listed", async () => {
  const names = ["", "..%2F..%2Fconfig%2Fbooks.db", "%2E%2E", "a%0Ab", "100%.epub"];
  const { drive } = await serve(() => ({ body: listing(...names.map((name) => `/inner/book/${name}`)) }));
  expect(await drive.listFiles("book")).toEqual(["100%.epub"]);
});
