// The settings in a backup: its config document, and which items a restore replaces, and with what.

import { configList } from "@/kit/settings/configList";
import { ConfigService } from "@/kit/settings/configService";
import { isSecretGroup, type SecretGroup } from "@/kit/settings/secretFields";
import {
  ConfigDocument,
  emptyTextOf,
  type ItemName,
  isSoundItem,
  textOfDocument,
} from "@/kit/sync/configDocument";
import { isPlainObject } from "@/kit/sync/journal";
import { parseJson } from "@/kit/util/json";
import { JOURNAL, membersOfConfig, splitRecord } from "../sync/syncDocuments";
import { UNFINISHED } from "./replaceLibrary";

/** Items that only concern this device. */
const neverTaken = ["readerConfig", JOURNAL, "cloudSyncTime", UNFINISHED];

/** Items that a backup holds beside those that the sync carries, with the text of an empty one. */
const ownItems = new Map([
  ["topBooks", "[]"],
  ["textRules", "{}"],
  ["textRuleList", "[]"],
  ["customFonts", "{}"],
  ["fontList", "[]"],
  ["customBackgrounds", "{}"],
  ["backgroundList", "[]"],
]);

/**
 * The first backups left these out when they were empty. Newer ones hold every item that they know, so any other that is
 * missing was not known yet, and stays as it is on this device.
 */
const missingWhenEmpty = [
  "readingTime",
  "recentBooks",
  "koreaderBooks",
  "recentAdd",
  "deletedBooks",
  "favoriteBooks",
  "bookCollection",
  "shelfList",
  "txtParsers",
  "aiModelConfig",
  "readingStats",
  "recordLocation",
  "thirdpartyToken",
  "sortedShelfList",
  "opdsCatalogs",
  "opdsCatalogList",
] as const satisfies readonly ItemName[];

/** The config document of a backup. It holds no secret. */
export async function textOfSettings(): Promise<string> {
  const members = new Map<string, string>(await membersOfConfig());
  const put = (name: string, text: string | undefined) =>
    text && !members.has(name) && members.set(name, JSON.stringify(text));
  for (const name of configList) put(name, emptyTextOf(name));
  for (const [name, empty] of ownItems) put(name, ConfigService.getItem(name) || empty);
  return textOfDocument(members);
}

interface BackupSettings {
  items: Map<string, string>;
  /** Whole records, of which `items` has the plain halves: other apps leave their keys in a backup. */
  secrets: { group: SecretGroup; key: string; record: object }[];
}

/** Throws if the text is no config document. Values of the wrong type are left out. */
export function settingsOfBackup(config: string): BackupSettings {
  const settings: BackupSettings = { items: new Map(), secrets: [] };
  const members = objectOf(config);
  for (const name of missingWhenEmpty) members[name] ??= emptyTextOf(name);
  const document = new ConfigDocument(members);
  for (const [name, text] of Object.entries(members)) {
    if (typeof text !== "string" || neverTaken.includes(name)) continue;
    const item = configList.find((known) => known === name);
    if (item && isSoundItem(item, text)) takeItem(item, text, document, settings);
    else if (!item && isOfKnownKind(name, text)) settings.items.set(name, text);
  }
  addParserNames(settings.items);
  // Older backups have the names of Kindle devices and not their addresses.
  if (!settings.items.has("kindleDevices")) settings.items.delete("kindleDeviceList");
  return settings;
}

export function objectOf(text: string): Record<string, unknown> {
  const value: unknown = JSON.parse(text);
  if (!isPlainObject(value)) throw new SyntaxError("A document holds no JSON object");
  return value;
}

function takeItem(item: ItemName, text: string, document: ConfigDocument, into: BackupSettings): void {
  const sound = document.addresses([item]);
  const kind = kindOf(text);
  if (kind !== "object") {
    if (kind === "text" || sound.length > 0) into.items.set(item, text);
    return;
  }
  const entries = sound.map((address) => {
    const { key } = address;
    const record = document.valueAt(address);
    if (!isSecretGroup(item) || !isPlainObject(record)) return [key, record];
    into.secrets.push({ group: item, key, record });
    return [key, splitRecord(item, record).plain];
  });
  into.items.set(item, JSON.stringify(Object.fromEntries(entries)));
}

/** For an item that backups do not usually carry, the device's own is all there is to go by. */
function isOfKnownKind(name: string, text: string): boolean {
  const held = ownItems.get(name) ?? ConfigService.getItem(name);
  return !held || kindOf(held) === kindOf(text);
}

function kindOf(text: string): "list" | "object" | "text" {
  const value = parseJson(text);
  if (Array.isArray(value)) return "list";
  return isPlainObject(value) ? "object" : "text";
}

/** The list that shows the parsers does not travel with them. */
function addParserNames(items: Map<string, string>): void {
  const parsers = items.get("txtParsers");
  if (!parsers) return;
  const names = Object.keys(objectOf(parsers));
  const listed = ConfigService.getAllListConfig("txtParserList").filter((name) => names.includes(name));
  items.set("txtParserList", JSON.stringify([...new Set([...listed, ...names])]));
}
