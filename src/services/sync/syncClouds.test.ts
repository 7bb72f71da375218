import { expect, it } from "vitest";
import { Database } from "@/device/storage/database";
import { files } from "@/device/storage/files";
import { SyncUtil } from "@/kit/drives/syncUtil";
import { SqlStatement } from "@/kit/records/sqlStatement";
import { endlessSchema } from "../../../test/endlessTable";
import { setToastDisplay } from "../toast";
import { driveCloud } from "./syncClouds";

async function fromDrive(bytes: Uint8Array<ArrayBuffer>) {
  const unused = () => Promise.reject(new Error("Not needed here"));
  const client = {
    listFileInfos: async () => [
      { name: "words.db", size: bytes.length, type: "file" as const, modified: "" },
    ],
    downloadFile: (_path: string, target: { path: string }) => files.write(target.path, bytes),
    uploadFile: unused,
    deleteFile: unused,
  };
  return driveCloud(new SyncUtil("webdav", {}, { client, pace: 0 })).getCloudDatabase("words");
}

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
  shown.length = 0;
  expect(await fromDrive(endlessSchema())).toBeUndefined();
  expect(shown).toEqual(["Failed to parse configuration file"]);
});
