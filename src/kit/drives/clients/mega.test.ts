import { expect, onTestFinished, test, vi } from "vitest";
import { cacheDirectory, files } from "@/device/storage/files";
import {
  bytes,
  describeDriveContract,
  expectSame,
  readLocal,
  upload,
} from "../../../../test/drives/contract";
import { startMega } from "../../../../test/servers/clouds/mega";
import type { SmallReply } from "../../../../test/servers/frame";
import { SyncUtil } from "../syncUtil";

const CHUNK = 131_072;

describeDriveContract("mega", {
  more: {
    "files that end at or near the end of a chunk, and one whose chunks stop growing": async ({
      drive,
      server,
    }) => {
      for (const size of [1, CHUNK - 1, CHUNK, CHUNK + 1, 45 * CHUNK]) {
        const content = bytes(size);
        expect(await upload(drive, "book", "sized", content), `${size} bytes`).toBe(true);
        expectSame(await server.read("book/sized"), content);
        expect(await drive.downloadFile("sized", "copy", "book")).toBe(true);
        expectSame(await readLocal("book", "copy"), content);
      }
    },

    "files of MEGA's own apps, whatever their size": async ({ drive, server }) => {
      for (const size of [
        1,
        CHUNK - 16,
        CHUNK - 15,
        CHUNK,
        CHUNK + 1,
        3 * CHUNK - 15,
        3 * CHUNK,
        45 * CHUNK,
      ]) {
        const content = bytes(size);
        await server.write("book/theirs", content);
        const isDone = await drive.runBatch(() => drive.downloadFile("theirs", "copy", "book"));
        expect(isDone, `${size} bytes`).toBe(true);
        expectSame(await readLocal("book", "copy"), content);
      }
    },

    "a file that another device has replaced within a run is fetched, replaced and deleted": async ({
      drive,
      server,
    }) => {
      const [theirs, ours] = [bytes(300), bytes(200)];
      await upload(drive, "stale", "a", bytes());
      await server.write("stale/a", theirs);
      expect(await drive.downloadFile("a", "copy", "stale")).toBe(true);
      expectSame(await readLocal("stale", "copy"), theirs);
      await server.write("stale/a", bytes());
      expect(await upload(drive, "stale", "a", ours)).toBe(true);
      expect(await drive.listFileInfos("stale")).toMatchObject([{ name: "a", size: 200 }]);
      expect(await drive.deleteFile("a", "stale")).toBe(true);
      expect(await server.read("stale/a")).toBeUndefined();
      expect(drive.lastFailure).toBeNull();
    },

    "a folder that two devices have each made shows the files of both": async ({ drive, connect }) => {
      await drive.listFiles("twice");
      await upload(connect(), "twice", "a", bytes());
      await upload(drive, "twice", "b", bytes());
      expect(await connect().listFiles("twice")).toEqual(["a", "b"]);
    },

    "browsing starts at the account's root, without what cannot be decrypted": async ({
      server,
      connect,
    }) => {
      expect(await connect({ ...server.record, baseFolder: "" }).listFiles("")).toEqual(["VeldoReader"]);
    },
  },
});

async function serve(version?: 1) {
  vi.spyOn(console, "error").mockImplementation(() => {});
  const server = await startMega(version);
  onTestFinished(() => server.stop());
  const connect = () =>
    new SyncUtil("mega", server.record, { pace: 0, patience: 10, reroute: server.reroute });
  return { server, connect, drive: connect() };
}

test("an old account signs in once for all clients, and again when its session has ended", async () => {
  const { server, drive, connect } = await serve(1);
  await server.write("book/1.epub", bytes());
  await drive.listFiles("book");
  await drive.listFiles("cover");
  await connect().listFiles("book");
  expect(server.commands.splice(0)).toEqual(["us0", "us", "f", "f"]);
  server.sessions.clear();
  expect(await drive.runBatch(() => drive.listFiles("book"))).toEqual(["1.epub"]);
  expect(server.commands).toEqual(["f", "us0", "us", "f"]);
});

test("a file that was changed on the server is refused, and nothing of it stays", async () => {
  const { server, drive } = await serve();
  await server.write("book/changed", bytes(CHUNK + 5));
  for (const { sealed } of server.entries.values()) sealed?.subarray(CHUNK - 16, CHUNK).reverse();
  expect(await drive.downloadFile("changed", "changed", "book")).toBe(false);
  expect(drive.lastFailure?.message).toBe("MAC verification failed");
  expect(await readLocal("book", "changed")).toBeUndefined();
  expect(await files.list(files.join(cacheDirectory, "temp"))).toEqual([]);
});

test("what the service says against a transfer is told, and the old file stays", async () => {
  const { server, drive } = await serve();
  const old = bytes();
  await server.write("book/a", old);
  // The command, its reply, what the user is told, and how often it is sent in the three attempts.
  const cases: [string, SmallReply, string, string, number][] = [
    ["u", { body: [-17] }, "full", "EOVERQUOTA", 3],
    ["u", { body: "-3" }, "other", "EAGAIN", 15],
    ["u", { status: 500, statusText: "Server Too Busy" }, "other", "EAGAIN", 15],
    ["u", { status: 402, headers: { "X-Hashcash": "1" } }, "other", "proof-of-work", 3],
    ["ul", { status: 503 }, "other", "MEGA returned a 503 status code", 15],
    ["ul", { body: "-5" }, "other", "Server returned error -5 while uploading", 3],
    ["ul", { body: "" }, "other", "invalid response", 3],
    ["p", { body: "null" }, "other", "Empty response", 3],
    ["p", { body: [{}] }, "other", "invalid response", 3],
    ["g", { body: [{}] }, "other", "rate limit", 3],
    ["dl", { status: 509 }, "other", "MEGA bandwidth limit reached", 3],
  ];
  for (const [command, reply, trouble, message, times] of cases) {
    server.commands.length = 0;
    server.instead = (asked) => (asked === command ? reply : undefined);
    const isDownload = command === "g" || command === "dl";
    const transfer = isDownload ? drive.downloadFile("a", "a", "book") : upload(drive, "book", "a", bytes());
    expect(await transfer, message).toBe(false);
    expect(drive.lastFailure).toMatchObject({ trouble, message: expect.stringContaining(message) });
    expect(server.commands.filter((asked) => asked === command)).toHaveLength(times);
    expectSame(await server.read("book/a"), old);
  }
});
