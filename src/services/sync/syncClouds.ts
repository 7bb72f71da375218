// The two places where records and settings are synced: the folder "config" on the user's drive, or the account server.

import { sha256 } from "@noble/hashes/sha2.js";
import { bytesToHex, utf8ToBytes } from "@noble/hashes/utils.js";
import { Database } from "@/device/storage/database";
import { files } from "@/device/storage/files";
import { DriveError, type DriveFileInfo } from "@/kit/drives/driveClient";
import type { SyncUtil } from "@/kit/drives/syncUtil";
import type { TableName } from "@/kit/records/databaseList";
import type { StoredRow } from "@/kit/records/recordRows";
import { SqlStatement } from "@/kit/records/sqlStatement";
import { isPlainObject } from "@/kit/sync/journal";
import type { SyncCloud } from "@/kit/sync/syncPorts";
import { inSlices, yieldToScreen } from "@/kit/util/inSlices";
import { parseInSlices, parseJson } from "@/kit/util/json";
import { i18n } from "@/locales/i18n";
import { DatabaseService } from "../records/databaseService";
import { imageWithoutSecrets } from "../records/pluginRecords";
import { imagePath } from "../records/tables";
import { toast } from "../toast";
import { configPath } from "./syncDocuments";

/** Bytes. A table of 50,000 notes has 35 million, and the documents of such a library have ten. */
const LARGEST_TABLE = 256 << 20;
const LARGEST_DOCUMENT = 64 << 20;
const ROWS_AT_ONCE = 250;
const CHARACTERS_AT_ONCE = 100_000;

/** The account server's storage for sync data. Both calls reject unless they succeed. */
export interface SyncServer {
  /** Empty when there is none. */
  getSyncData(type: string): Promise<string>;
  /** All of them or none. */
  updateSyncData(texts: Record<string, string>): Promise<void>;
}

export const failureOf = (drive: SyncUtil): DriveError =>
  drive.lastFailure ?? new DriveError("other", "The transfer was given up");

/** For one run: the folder is listed only once. */
export function driveCloud(drive: SyncUtil): SyncCloud {
  let listing: Promise<DriveFileInfo[]> | undefined;

  /** Each transfer uses a copy of its own, so that nothing writes the file meanwhile. */
  async function withCopy<Result>(name: string, use: (copy: string) => Promise<Result>): Promise<Result> {
    const copy = `temp_${name}`;
    try {
      return await use(copy);
    } finally {
      await files.remove(configPath(copy));
    }
  }

  async function download<Result>(
    name: string,
    read: (copy: string) => Promise<Result>,
  ): Promise<Result | undefined> {
    listing ??= drive.listFileInfos("config");
    const file = (await listing).find((listed) => listed.name === name);
    if (!file) return undefined;
    const most = name.endsWith(".db") ? LARGEST_TABLE : LARGEST_DOCUMENT;
    return withCopy(name, async (copy) => {
      if (!(await drive.downloadListed({ ...file, most }, copy, "config"))) throw failureOf(drive);
      return read(copy);
    });
  }

  const upload = <Result>(name: string, fill: (copy: string) => Promise<Result>): Promise<Result> =>
    withCopy(name, async (copy) => {
      const result = await fill(copy);
      if (!(await drive.uploadFile(copy, name, "config"))) throw failureOf(drive);
      return result;
    });

  return {
    async getCloudConfig(name) {
      const text = await download(`${name}.json`, (copy) => files.readText(configPath(copy)));
      return text === undefined ? undefined : documentOf(text);
    },
    async getCloudDatabase(table) {
      return download(`${table}.db`, async (copy) => {
        const rows = await rowsOfImage(table, await files.readBytes(configPath(copy)));
        if (!rows) tellOfDamage();
        return rows && { rows, sum: await sumOf(copy) };
      });
    },
    async uploadDatabase(table) {
      await DatabaseService.dumpDatabase(table, true);
      return upload(`${table}.db`, async (copy) => {
        if (table === "plugins") await files.write(configPath(copy), await imageWithoutSecrets());
        else await files.copy(imagePath(table), configPath(copy));
        return sumOf(copy);
      });
    },
    uploadConfig: (name, text) => upload(`${name}.json`, (copy) => files.write(configPath(copy), text)),
  };
}

const sumOf = async (name: string) => (await files.info(configPath(name), { md5: true })).md5 ?? "";

/** In slices, because a table's text can have many megabytes. */
async function sumOfText(text: string): Promise<string> {
  const hash = sha256.create();
  for (let at = 0; at < text.length; at += CHARACTERS_AT_ONCE) {
    await yieldToScreen();
    hash.update(utf8ToBytes(text.slice(at, at + CHARACTERS_AT_ONCE)));
  }
  return bytesToHex(hash.digest());
}

/** For one run. Uploads are collected, and sent in a single request together with the journal. */
export function serverCloud(server: SyncServer): SyncCloud {
  let updateData: Record<string, string> = {};
  return {
    async getCloudConfig(name) {
      const text = await server.getSyncData(name);
      return text ? documentOf(text) : undefined;
    },
    async getCloudDatabase(table) {
      const text = await server.getSyncData(table);
      const records = parseJson(text);
      if (!Array.isArray(records)) return undefined;
      const rows = new Map<string, StoredRow>();
      await inSlices(records.filter(isPlainObject), (record) =>
        rows.set(String(record.key), rowOfRecord(record)),
      );
      return { rows, sum: await sumOfText(text) };
    },
    async uploadDatabase(table) {
      const database = await DatabaseService.getConnection(table);
      if (!database) throw new Error(`The table ${table} cannot be opened`);
      const texts: string[] = [];
      const rows =
        table === "plugins"
          ? await rowsOfImage(table, await imageWithoutSecrets())
          : await rowsOf(table, database);
      if (!rows) throw new Error(`The table ${table} cannot be read`);
      await inSlices(rows.values(), (row) =>
        texts.push(JSON.stringify(SqlStatement.sqliteToJson[table](row))),
      );
      const text = `[${texts.join(",")}]`;
      updateData[table] = text;
      return sumOfText(text);
    },
    async uploadConfig(name, text) {
      updateData[name] = text;
      if (name !== "sync") return;
      await server.updateSyncData(updateData);
      updateData = {};
    },
  };
}

/** Undefined for invalid JSON: an incomplete upload must not block all later syncs. */
async function documentOf(text: string): Promise<Record<string, unknown> | undefined> {
  await yieldToScreen();
  const document = await parseInSlices(text);
  await yieldToScreen();
  if (isPlainObject(document)) return document;
  console.error("Error parsing JSON:", `a document of ${text.length} characters`);
  tellOfDamage();
  return undefined;
}

const tellOfDamage = () => toast.error(i18n.t("Failed to parse configuration file"), { id: "sync-damage" });

async function rowsOfImage(table: TableName, bytes: Uint8Array): Promise<Map<string, StoredRow> | undefined> {
  let database: Database | undefined;
  try {
    database = await Database.openForeign(`temp-${table}`, bytes);
    return await rowsInFileOrder(table, database);
  } catch (error) {
    console.error(`The cloud's ${table}.db is damaged:`, error);
    return undefined;
  } finally {
    database?.close();
  }
}

/** Only for a database that nobody changes. Its index of the keys is not used: a strange file may lack it or lie in it. */
async function rowsInFileOrder(table: TableName, database: Database): Promise<Map<string, StoredRow>> {
  const rows = new Map<string, StoredRow>();
  const next = `SELECT rowid FROM ${table} NOT INDEXED WHERE rowid > ? ORDER BY rowid LIMIT ${ROWS_AT_ONCE}`;
  for (let last = Number.MIN_SAFE_INTEGER; ; ) {
    await yieldToScreen();
    const [found] = database.all(`SELECT MAX(rowid) AS end FROM (${next})`, [last]);
    if (typeof found?.end !== "number") return rows;
    const page = database.all(
      `SELECT * FROM ${table} NOT INDEXED WHERE rowid > ? AND rowid <= ? AND key > ''`,
      [last, found.end],
    );
    const before = rows.size;
    for (const row of page) if (typeof row.key === "string") rows.set(row.key, row);
    // Numbers as large as no row of the app has them are not exact, and the same page could come again.
    if (found.end <= last || (page.length > 0 && rows.size === before))
      throw new Error("The keys are damaged");
    last = found.end;
  }
}

/** Reads pages in the order of the keys, so that changes between two pages neither skip nor repeat a row. */
async function rowsOf(table: TableName, database: Database): Promise<Map<string, StoredRow>> {
  const rows = new Map<string, StoredRow>();
  for (let last = ""; ; ) {
    await yieldToScreen();
    const page = database.all(`SELECT * FROM ${table} WHERE key > ? ORDER BY key LIMIT ${ROWS_AT_ONCE}`, [
      last,
    ]);
    const before = rows.size;
    for (const row of page) {
      last = String(row.key);
      rows.set(last, row);
    }
    // With keys that are no texts, the same page would come again and again.
    if (page.length > 0 && rows.size === before) throw new Error("The keys are damaged");
    if (page.length < ROWS_AT_ONCE) return rows;
  }
}

function rowOfRecord(record: Record<string, unknown>): StoredRow {
  const asColumn = (value: unknown) => (typeof value === "object" && value ? JSON.stringify(value) : value);
  return Object.fromEntries(Object.entries(record).map(([name, value]) => [name, asColumn(value)]));
}
