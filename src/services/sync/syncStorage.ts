// Gives a sync access to this device's records, settings and journal.

import { bytesToHex, randomBytes } from "@noble/hashes/utils.js";
import { files } from "@/device/storage/files";
import { keyValue } from "@/device/storage/keyValue";
import type { TableName } from "@/kit/records/databaseList";
import { keysApart } from "@/kit/records/recordKey";
import type { StoredRow } from "@/kit/records/recordRows";
import { SqlStatement } from "@/kit/records/sqlStatement";
import { ConfigService, type SyncRecord } from "@/kit/settings/configService";
import { KeyValueStore } from "@/kit/settings/keyValueStore";
import { isSecretGroup, splitSecrets } from "@/kit/settings/secretFields";
import { isOn } from "@/kit/settings/setting";
import type { SettingAddress } from "@/kit/sync/configDocument";
import { COVER_CHOICES } from "@/kit/sync/coverTasks";
import { type Joins, joinsIn } from "@/kit/sync/joinedBooks";
import { fieldsOf, isPlainObject, isSameEntry, type Journal, timeAfter } from "@/kit/sync/journal";
import type { Side } from "@/kit/sync/mergeLists";
import type { Change, Incoming, MemoryName, SyncStorage } from "@/kit/sync/syncPorts";
import { inSlices, yieldToScreen } from "@/kit/util/inSlices";
import { choiceOf, isCoverChanging } from "../library/coverChoices";
import { rememberFilesOf } from "../library/deletedFiles";
import { moveDetails } from "../library/moveDetails";
import {
  afterWrites,
  readColumns,
  readKeys,
  readKeysInSlices,
  recordAddress,
  writeWithJournal,
} from "../records/databaseService";
import { TokenService } from "../tokenService";
import { configPath, JOURNAL, keepSecrets, membersOfConfig } from "./syncDocuments";
import { removeFilesOfBooks } from "./syncFiles";

/** When the last comparison of all files began that ended with their transfer. */
export const FILES_COMPARED = "syncFilesCompared";

/** Set from before a sync stores new books until it has stored the stamps of their devices. It survives restarts. */
export const STAMPS_DUE = "syncStampsDue";

const RECORDS_AT_ONCE = 100;

const { sqlStatement, jsonToSqlite, sqliteToJson } = SqlStatement;

/** The settings item with the name that a sync has given this device in place of its fingerprint. It is not synced. */
const SYNC_ID = "syncDeviceId";

export async function openSyncStorage(): Promise<SyncStorage> {
  const fingerprint = await TokenService.getFingerprint();
  return {
    get deviceId() {
      return ConfigService.getItem(SYNC_ID) || fingerprint;
    },
    takeNewId: () => ConfigService.setItem(SYNC_ID, bytesToHex(randomBytes(16))),
    keepsLocal: isOn("isKeepLocal"),
    filesSent: Number(ConfigService.getItem(FILES_COMPARED) ?? 0),
    readJournal,
    recordKeys: readKeysInSlices,
    keysApart: async () =>
      keysApart(await readColumns("books", ["key", "md5"], "SELECT key, md5 FROM books")),
    takeRecords,
    hasSetting: ({ kind, item, key }) =>
      kind === "listConfig" ? !!ConfigService.getItem(item) : key in KeyValueStore.textsOf(item),
    readSetting: settingAt,
    takeSetting,
    changeSetting,
    readMemory,
    keepMemory: (name, text) => files.write(configPath(`${name}.json`), text),
    dumpConfig: membersOfConfig,
  };
}

export async function readJournal(): Promise<Journal> {
  const journal: Journal = new Map();
  await keyValue.bringAll();
  await yieldToScreen();
  await inSlices(Object.keys(KeyValueStore.textsOf(JOURNAL)), (key) => {
    const entry = entryOf(key);
    if (entry) journal.set(key, entry);
  });
  return journal;
}

function entryOf(journalKey: string): SyncRecord | undefined {
  return JSON.parse(KeyValueStore.textsOf(JOURNAL)[journalKey] ?? "null") ?? undefined;
}

const isUntouched = ({ journalKey, seen }: Incoming<unknown>) => isSameEntry(entryOf(journalKey), seen);
const keyOf = ({ journalKey }: Incoming<unknown>) => fieldsOf(journalKey).key;

/**
 * For a change that is not taken, since the user has edited the same thing during the run. The edit came later, so it
 * must also count as later where the clocks differ.
 */
function preferEdit({ journalKey, entry, seen }: Incoming<unknown>): void {
  const edit = entryOf(journalKey);
  // `adjustRecords` is no edit, and takes smaller steps.
  if (!edit || edit.time > entry.time || edit.time < (seen?.time || 0) + 1) return;
  KeyValueStore.setEntry(JOURNAL, journalKey, { ...edit, time: timeAfter(entry, edit.time) });
}

async function takeRecords(table: TableName, changes: Incoming<StoredRow>[]): Promise<Incoming<StoredRow>[]> {
  const saved = changes.filter(({ value }) => value);
  const deleted = changes.filter(({ value }) => !value);
  const toRow = (row: StoredRow = {}) => (table === "plugins" ? pluginRow(row) : soundRow(table, row));
  const kept = await writeAll(table, sqlStatement.saveManyStatement[table], saved, ({ value }) =>
    toRow(value),
  );
  const copies = table === "books" && deleted.length > 0 ? await copiesAmongDeleted(deleted) : undefined;
  if (copies) {
    await rememberFilesOf(deleted.map(keyOf));
    // The user may have edited a copy here before this device has heard that it was joined.
    await moveDetails(copies);
  }
  const gone = await writeAll(table, sqlStatement.deleteManyStatement[table], deleted, keyOf);
  if (copies && gone.length > 0) {
    // A picked cover waits: if the book was joined with another one, that one may get it.
    const mayBeWanted = (key: string) => isCoverChanging(key) || !!choiceOf(key)?.name;
    const spare = gone.filter((change) => !change.entry.keepsFile || !mayBeWanted(keyOf(change)));
    await removeFilesOfBooks("cover", new Set(spare.map(keyOf)));
    await removeFilesOfBooks("book", new Set(gone.filter(({ entry }) => !entry.keepsFile).map(keyOf)));
  }
  return [...kept, ...gone];
}

/**
 * Those of these deleted books that are copies of another one here. The news of their join may still be on its way, so
 * the files decide.
 */
async function copiesAmongDeleted(deleted: readonly Incoming<StoredRow>[]): Promise<Joins> {
  const books = await readColumns("books", ["key", "md5"], "SELECT key, md5 FROM books");
  const gone = new Set(deleted.map(keyOf));
  const joined = new Set(deleted.filter(({ entry }) => entry.keepsFile).map(keyOf));
  const copies = books.flatMap(({ key, md5 }) =>
    joined.has(key) ? [[key, { into: key, md5 }] as const] : [],
  );
  const staying = books.flatMap(({ key, md5 }) => (gone.has(key) ? [] : [[key, md5] as const]));
  return joinsIn(Object.fromEntries(copies), new Map(staying));
}

async function writeAll(
  table: TableName,
  sql: string,
  changes: Incoming<StoredRow>[],
  parameterOf: (change: Incoming<StoredRow>) => unknown,
): Promise<Incoming<StoredRow>[]> {
  const made: Incoming<StoredRow>[] = [];
  for (let at = 0; at < changes.length; at += RECORDS_AT_ONCE) {
    const some = changes.slice(at, at + RECORDS_AT_ONCE);
    const parameters = await Promise.all(some.map(parameterOf));
    await afterWrites(async () => {
      const wanted = some.filter(isUntouched);
      for (const change of some) if (!wanted.includes(change)) preferEdit(change);
      const list = JSON.stringify(
        parameters.filter((_, place) => wanted.some((change) => change === some[place])),
      );
      const entries = wanted.map((change) => ({
        address: recordAddress(table, keyOf(change)),
        entry: change.entry,
      }));
      if (!(await writeWithJournal(table, sql, [list], entries)))
        throw new Error(`The table ${table} took no records`);
      made.push(...wanted);
    });
  }
  return made;
}

/** Converts a row to a record and back, which adds the columns that other apps' rows may lack. */
function soundRow<Name extends TableName>(table: Name, row: StoredRow) {
  return jsonToSqlite[table](sqliteToJson[table](row));
}

async function pluginRow(row: StoredRow) {
  const plugin = sqliteToJson.plugins(row);
  await keepSecrets("plugins", plugin.key, plugin.config);
  const plain = <Holder>(holder: Holder) =>
    isPlainObject(holder) && isPlainObject(holder.config)
      ? { ...holder, config: splitSecrets("plugins", holder.config).plain }
      : holder;
  const voiceList = Array.isArray(plugin.voiceList) ? plugin.voiceList.map(plain) : plugin.voiceList;
  return jsonToSqlite.plugins({ ...plain(plugin), voiceList });
}

async function takeSetting(address: SettingAddress | undefined, change: Incoming<unknown>): Promise<boolean> {
  await yieldToScreen();
  let { value } = change;
  if (address && isSecretGroup(address.item) && isUntouched(change)) {
    value = await keepSecrets(address.item, address.key, value);
  }
  if (!isUntouched(change)) {
    preferEdit(change);
    return false;
  }
  // Store the value before its journal entry: if the app ends between the two, the next sync stores it again.
  if (address) setSetting(address, value);
  if (address?.item === "txtParsers") listParser(address.key, value !== undefined);
  KeyValueStore.setEntry(JOURNAL, change.journalKey, change.entry);
  // The picked cover of a deleted book has waited for this.
  if (address?.item === COVER_CHOICES && value === undefined) {
    const isDeleted = (await readKeys("books"))?.has(address.key) === false;
    if (isDeleted) await removeFilesOfBooks("cover", new Set([address.key]));
  }
  return true;
}

function changeSetting(
  address: SettingAddress,
  journalKey: string,
  change: (now: Side) => Change,
): SyncRecord {
  const now = { value: settingAt(address), entry: entryOf(journalKey) };
  const { value, entry } = change(now);
  if (JSON.stringify(value) !== JSON.stringify(now.value)) setSetting(address, value);
  if (JSON.stringify(entry) !== JSON.stringify(now.entry)) KeyValueStore.setEntry(JOURNAL, journalKey, entry);
  return entry;
}

function settingAt({ kind, item, key }: SettingAddress): unknown {
  if (kind !== "listConfig") return KeyValueStore.entryOf(item, key);
  return ConfigService.getItem(item) ? KeyValueStore.listOf(item) : undefined;
}

function setSetting({ kind, item, key }: SettingAddress, value: unknown): void {
  if (kind === "listConfig") KeyValueStore.setList(item, Array.isArray(value) ? value : []);
  else KeyValueStore.setEntry(item, key, value);
}

async function readMemory(name: MemoryName): Promise<string> {
  const path = configPath(`${name}.json`);
  const { exists } = await files.info(path);
  return exists ? files.readText(path) : "";
}

/** The list of parsers that the app shows is not synced, so it has to follow the synced parsers. */
function listParser(name: string, isThere: boolean): void {
  const listed = ConfigService.getAllListConfig("txtParserList");
  if (listed.includes(name) === isThere) return;
  const list = isThere ? [name, ...listed] : listed.filter((other) => other !== name);
  ConfigService.setAllListConfig(list, "txtParserList", false);
}
