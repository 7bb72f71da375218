// Which settings items a backup's config document replaces, and with what.

import { configList } from "@/kit/settings/configList";
import { ConfigService } from "@/kit/settings/configService";
import { isSecretGroup, type SecretGroup } from "@/kit/settings/secretFields";
import { ConfigDocument, type ItemName, isSoundItem } from "@/kit/sync/configDocument";
import { isPlainObject } from "@/kit/sync/journal";
import { parseJson } from "@/kit/util/json";
import { JOURNAL, splitRecord } from "../sync/configDocument";
import { UNFINISHED } from "./replaceLibrary";

/** What tells of this device only. */
const neverTaken = ["readerConfig", JOURNAL, "cloudSyncTime", UNFINISHED];

interface BackupSettings {
  items: Map<string, string>;
  /** Whole records, of which `items` has the plain halves: other apps leave their keys in a backup. */
  secrets: { group: SecretGroup; key: string; record: object }[];
}

/** Throws when the document is none. A value of the wrong kind is left out. */
export function settingsOfBackup(config: string): BackupSettings {
  const settings: BackupSettings = { items: new Map(), secrets: [] };
  const members = objectOf(config);
  const document = new ConfigDocument(members);
  for (const [name, text] of Object.entries(members)) {
    if (typeof text !== "string" || neverTaken.includes(name)) continue;
    const item = configList.find((known) => known === name);
    if (item && isSoundItem(item, text)) takeItem(item, text, document, settings);
    else if (!item && isOfHeldKind(name, text)) settings.items.set(name, text);
  }
  addParserNames(settings.items);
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
function isOfHeldKind(name: string, text: string): boolean {
  const held = ConfigService.getItem(name);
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
