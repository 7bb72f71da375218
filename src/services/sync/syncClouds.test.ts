/*
 * Runs driveCloud on a real SyncUtil whose client is a stub with one listed file. Each read
 * therefore takes the whole way: listing, download into a temporary copy, parsing, removal of the
 * copy. The cases are tables and documents that could keep a reader busy without end, and each has
 * to finish with rows, undefined or an error.
 */
import { expect, it, onTestFinished } from "vitest";
import { Database } from "@/device/storage/database";
import { cacheDirectory, files } from "@/device/storage/files";
import type { DriveClient } from "@/kit/drives/driveClient";
import { SyncUtil } from "@/kit/drives/syncUtil";
import { SqlStatement } from "@/kit/records/sqlStatement";
import { endlessSchema } from "../../../test/endlessTable";
import { startFlood } from "../../../test/servers/flood";
import { setToastDisplay } from "../toast";
import { driveCloud } from "./syncClouds";
import { failureText } from "./syncFailure";

const unused = () => Promise.reject(new Error("Not needed here"));

/** A drive with a single file. */
function driveWith(name: string, size: number, downloadFile: DriveClient["downloadFile"]) {
  // The listed size is given apart from the content, so a drive can announce 100 bytes and send
  // far more.
  const listFileInfos = async () => [{ name, size, type: "file" as const, modified: "" }];
  const client = { listFileInfos, downloadFile, uploadFile: unused, deleteFile: unused };
  return driveCloud(new SyncUtil("webdav", {}, { client, pace: 0 }));
}

async function fromDrive(bytes: Uint8Array<ArrayBuffer>) {
  const cloud = driveWith("words.db", bytes.length, (_path, { path }) => files.write(path, bytes));
  return cloud.getCloudDatabase("words");
}

// Text keys take three pages of at most 250 rows: 250, 250 and 100. SQLite sorts blobs after all
// text, so they pass `key > ''`, but they are no strings in JavaScript. The first page then adds
// no row, rowsInFileOrder throws, and the answer is undefined.
it.each([
  ["CAST(value AS TEXT)", 600],
  ["CAST(value AS BLOB)", undefined],
])("reads a table from a drive with the keys %s to an end", async (key, count) => {
  const database = await Database.open("made");
  database.run(SqlStatement.sqlStatement.createTableStatement.words);
  const numbers = JSON.stringify(Array.from({ length: 600 }, (_, number) => number));
  database.run(`INSERT INTO words (key) SELECT ${key} FROM json_each(?)`, [numbers]);
  expect((await fromDrive(database.toImage().bytes))?.rows.size).toBe(count);
});

it("takes a table whose pages lead back to themselves for a damaged one, and says so", async () => {
  const shown: string[] = [];
  setToastDisplay({ show: ({ text }) => shown.push(text), hide: () => {} });
  // Only toasts from the read below count.
  shown.length = 0;
  expect(await fromDrive(endlessSchema())).toBeUndefined();
  expect(shown).toEqual(["Failed to parse configuration file"]);
});

// A document may have 64 MiB. The listing already shows that 1.5 GiB is over it, while 100 bytes
// pass there and the excess appears only during the transfer.
it.each([
  ["is listed as one", 1.5 * 2 ** 30],
  ["unpacks without an end", 100],
])("fails for a document that is too large to be read and %s, and tells why", async (_, size) => {
  const flood = await startFlood();
  onTestFinished(flood.stop);
  const cloud = driveWith("sync.json", size, async (_path, { path, onProgress }) => {
    await files.download(flood.url, path, { onProgress: ({ done }) => onProgress(done) });
  });
  const error = await cloud.getCloudConfig("sync").catch((failure) => failure);
  expect(failureText(error)).toContain("is too large to be read");
  await expect.poll(flood.open).toBe(0);
  // A folder that cannot be listed counts as empty.
  expect(
    (await files.list(files.join(cacheDirectory, "temp")).catch(() => [])).map(({ name }) => name),
  ).toEqual([]);
});
