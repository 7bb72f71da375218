// Writes a new journal after a restore or "Reset sync records", both of which declare this device's data to be right.

import { databaseList, type TableName } from "@/kit/records/databaseList";
import { configList } from "@/kit/settings/configList";
import { ConfigService } from "@/kit/settings/configService";
import { addressOf, ConfigDocument, journalKeyOf } from "@/kit/sync/configDocument";
import { COVER_CHOICES } from "@/kit/sync/coverTasks";
import { isTable, journalOf, kindOf, recordPrefix, textOfJournal } from "@/kit/sync/journal";
import { journalOfReset, journalOfRestore } from "@/kit/sync/renewedJournal";
import { preferLocalCovers } from "../library/coverChoices";
import { readKeys } from "../records/databaseService";
import { JOURNAL } from "./syncDocuments";
import { FILES_DUE } from "./syncLibrary";
import { readJournal } from "./syncStorage";

type KeysOfTables = ReadonlyMap<TableName, ReadonlySet<string>>;

/** Rejects, and leaves the journal as it was, when a table cannot be read. */
export async function generateSyncRecord(): Promise<void> {
  const tables = new Map<TableName, ReadonlySet<string>>();
  for (const table of databaseList) {
    const keys = await readKeys(table);
    if (!keys) throw new Error(`The table ${table} cannot be read`);
    tables.set(table, keys);
  }
  // If this device has another cover than the chosen one, as after an interrupted sync, its own counts.
  const lacking = await preferLocalCovers(Object.keys(ConfigService.getAllObjectConfig(COVER_CHOICES)));
  const items = new Map(configList.map((name) => [name, ConfigService.getItem(name) ?? ""]));
  const present = journalKeysOf(tables, items);
  // A cover that has not arrived here yet is not this device's: the cloud's choice stays.
  for (const key of lacking) present.delete(journalKeyOf({ kind: "objectConfig", item: COVER_CHOICES, key }));
  ConfigService.setItem(
    JOURNAL,
    await textOfJournal(journalOfReset(await readJournal(), present, Date.now())),
  );
}

/** The data that a restore replaces. Everything else stays as it is, and so do its journal entries. */
export interface RestoredData {
  /** The keys of each table whose image is replaced. */
  tables: KeysOfTables;
  /** The new text of each settings item that is replaced; an emptied one has "[]" or "{}". */
  items: ReadonlyMap<string, string>;
  /** The backup's own journal, parsed, if it has one. */
  journal?: Readonly<Record<string, unknown>>;
}

/**
 * The settings items that tell the next sync of a restore: the journal, and that files have to be compared. Ask for
 * them last, when all that is to be replaced is known, and set them together with the other items, so that they are
 * undone with them. The backup's own journal must not be set, nor its "cloudSyncTime": both tell of syncs long ago.
 */
export async function syncItemsOfRestore(restored: RestoredData): Promise<Map<string, string>> {
  const { tables, items, journal } = restored;
  const isReplaced = (key: string) => {
    const kind = kindOf(key);
    return kind && isTable(kind) ? tables.has(kind) : items.has(addressOf(key)?.item ?? "");
  };
  const archived = await journalOf(journal ?? {});
  const present = journalKeysOf(tables, items);
  const renewed = journalOfRestore(await readJournal(), { archived, present, isReplaced }, Date.now());
  return new Map([
    [JOURNAL, await textOfJournal(renewed)],
    [FILES_DUE, "yes"],
  ]);
}

function journalKeysOf(tables: KeysOfTables, items: ReadonlyMap<string, string>): Set<string> {
  const present = new Set<string>();
  for (const [table, keys] of tables) for (const key of keys) present.add(recordPrefix(table) + key);
  for (const address of new ConfigDocument(Object.fromEntries(items)).addresses()) {
    // Each device sets its own time at every sync.
    if (address.item !== "cloudSyncTime") present.add(journalKeyOf(address));
  }
  return present;
}
