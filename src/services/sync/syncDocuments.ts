// Converts this device's settings and journal to and from `config.json` and `sync.json`, the two documents in the cloud
// and in backups. They contain no secrets.

import { documentDirectory, files } from "@/device/storage/files";
import { configList } from "@/kit/settings/configList";
import { ConfigService } from "@/kit/settings/configService";
import { KeyValueStore } from "@/kit/settings/keyValueStore";
import { isSecretGroup, type SecretGroup, splitSecrets, storeSecrets } from "@/kit/settings/secretFields";
import { type ItemName, isObjectItem, isSoundItem, textOfDocument } from "@/kit/sync/configDocument";
import { isPlainObject } from "@/kit/sync/journal";
import type { DocumentName } from "@/kit/sync/syncPorts";
import { joinInSlices, yieldToScreen } from "@/kit/util/inSlices";
import { parseJson } from "@/kit/util/json";
import { TokenService } from "../tokenService";

export const JOURNAL = "syncRecord";

export const configPath = (name: string): string => files.join(documentDirectory, "config", name);

/** The present settings as members of the settings document, each as a JSON text. */
export async function membersOfConfig(): Promise<ReadonlyMap<ItemName, string>> {
  const members = new Map<ItemName, string>();
  for (const name of configList) {
    await yieldToScreen();
    const text = await quotedText(name);
    if (text) members.set(name, text);
  }
  return members;
}

const quote = (text: string | undefined) => text && JSON.stringify(text);

/** An item's text, quoted as JSON. The reading positions of thousands of books are quoted in slices. */
async function quotedText(name: ItemName): Promise<string | undefined> {
  if (isSecretGroup(name)) return quote(ConfigService.getItem(name) && JSON.stringify(plainHalves(name)));
  const entries = isObjectItem(name) ? Object.entries(KeyValueStore.textsOf(name)) : [];
  if (entries.length === 0) return quote(ConfigService.getItem(name));
  const members = await joinInSlices(entries, ([key, json]) =>
    JSON.stringify(`${JSON.stringify(key)}:${json}`).slice(1, -1),
  );
  return `"{${members}}"`;
}

/** Writes a document to the local folder "config". */
export async function dumpConfig(name: DocumentName): Promise<void> {
  const text =
    name === "sync" ? ConfigService.getItem(JOURNAL) || "{}" : textOfDocument(await membersOfConfig());
  await files.write(configPath(`${name}.json`), text);
}

/**
 * Replaces this device's settings or journal with the document in the local folder "config". Rejects if it is invalid.
 */
export async function loadConfig(name: DocumentName): Promise<void> {
  const document = parseJson(await files.readText(configPath(`${name}.json`)));
  if (!isPlainObject(document)) throw new SyntaxError(`${name}.json holds no JSON object`);
  if (name === "sync") return ConfigService.setAllSyncRecord(document);
  for (const item of configList) {
    const text = document[item];
    if (typeof text !== "string" || !isSoundItem(item, text)) continue;
    if (!isSecretGroup(item)) ConfigService.setItem(item, text);
    else {
      const records = Object.entries(JSON.parse(text)).map(async ([key, record]) => [
        key,
        await keepSecrets(item, key, record),
      ]);
      ConfigService.setAllObjectConfig(Object.fromEntries(await Promise.all(records)), item);
    }
  }
}

/** The nested object "config" of an AI model's record, which may be stored as JSON text. */
function configIn(record: Record<string, unknown>) {
  const config = typeof record.config === "string" ? parseJson(record.config) : record.config;
  return isPlainObject(config) ? config : null;
}

export function splitRecord(group: SecretGroup, record: Record<string, unknown>) {
  const outer = splitSecrets(group, record);
  const config = configIn(record);
  const inner = config ? splitSecrets(group, config) : null;
  if (!inner?.secrets.size) return outer;
  return {
    plain: { ...outer.plain, config: inner.plain },
    secrets: new Map([...outer.secrets, ...inner.secrets]),
  };
}

/** Moves the secrets that other apps sync in a record to the secure store. Answers the record without them. */
export async function keepSecrets(group: SecretGroup, key: string, record: unknown): Promise<unknown> {
  if (!isPlainObject(record)) return record;
  const { plain, secrets } = splitRecord(group, record);
  // An empty field does not delete this device's secret.
  const given = new Map([...secrets].filter(([, value]) => value));
  await storeSecrets(TokenService, group, key, configIn(record) ?? record, given);
  return plain;
}

function plainHalves(group: SecretGroup): object {
  const records = Object.entries(ConfigService.getAllObjectConfig(group));
  return Object.fromEntries(
    records.map(([key, record]) => [key, isPlainObject(record) ? splitRecord(group, record).plain : record]),
  );
}
