// The translation and speech services that the user has added. Their records are synced and backed up. Their API keys
// stay in the secure store and are joined in when a service is called.

import type { PluginConfig, PluginRecord, PluginVoice } from "@/kit/records/records";
import { SqlStatement } from "@/kit/records/sqlStatement";
import { ConfigService } from "@/kit/settings/configService";
import { deleteSecrets, joinSecrets, splitSecrets, storeSecrets } from "@/kit/settings/secretFields";
import { setting } from "@/kit/settings/setting";
import { dig, listAt, textAt } from "@/kit/util/dig";
import { TokenService } from "../tokenService";
import { DatabaseService } from "./databaseService";

/** Reads all plugins. API keys in records from a sync or an old backup are moved to the secure store first. */
export async function readPlugins(): Promise<PluginRecord[]> {
  const records = await DatabaseService.getAllRecords("plugins");
  return Promise.all(
    records.map(async (record) => {
      const { plain, secrets } = split(record);
      // Other types come from an older format, which the AI settings convert.
      const isOurs = record.type === "translation" || record.type === "voice";
      if (!isOurs || ![...secrets.values()].some(Boolean)) return record;
      try {
        await storeSecrets(TokenService, "plugins", record.key, configOf(record.config), secrets);
        await DatabaseService.updateRecord(plain, "plugins", false);
        return plain;
      } catch (error) {
        console.error("A service's keys could not be put away", error);
        return record;
      }
    }),
  );
}

/**
 * The table as a database file for sync and backups. It is created from scratch, because free pages of the existing
 * file may still contain deleted API keys.
 */
export async function imageWithoutSecrets(): Promise<Uint8Array<ArrayBuffer>> {
  const records = (await DatabaseService.getAllRecords("plugins")).map((record) => {
    const { plain, secrets } = split(record);
    return secrets.size > 0 ? plain : record;
  });
  return DatabaseService.createSerializedDatabase("plugins", records);
}

/** Returns whether the record was saved. */
export async function savePlugin(record: PluginRecord, isNew: boolean): Promise<boolean> {
  const { plain, secrets } = split(record);
  try {
    await storeSecrets(TokenService, "plugins", record.key, configOf(record.config), secrets);
  } catch (error) {
    console.error("A service's keys could not be stored", error);
    return false;
  }
  if (isNew) return DatabaseService.saveRecord(plain, "plugins");
  // Where only a key was added, writing it would undo what another device has changed.
  const known = await DatabaseService.getRecord(record.key, "plugins");
  return (known && textOf(known) === textOf(plain)) || DatabaseService.updateRecord(plain, "plugins");
}

const textOf = (record: PluginRecord): string => JSON.stringify(SqlStatement.jsonToSqlite.plugins(record));

/** Deletes a plugin, and resets the settings that had selected it. */
export async function deletePlugin(key: string): Promise<boolean> {
  const isGone = await DatabaseService.deleteRecord(key, "plugins");
  if (!isGone) return false;
  await deleteSecrets(TokenService, "plugins", key);
  if (setting("defaultTranslator") === key) ConfigService.setReaderConfig("defaultTranslator", "");
  if (setting("speechEngine") === key) {
    ConfigService.setReaderConfig("speechEngine", "system");
    ConfigService.setReaderConfig("speechVoice", "");
  }
  return true;
}

/** The configuration for calling a service: the settings of a plugin or a voice, including the API keys. */
export function withSecrets(pluginKey: string, config: unknown): Promise<PluginConfig> {
  return joinSecrets(TokenService, "plugins", pluginKey, configOf(config));
}

export function voicesOf(record: PluginRecord): PluginVoice[] {
  return listAt(record.voiceList).map((voice) => ({
    name: textAt(voice, "name"),
    gender: textAt(voice, "gender"),
    locale: textAt(voice, "language") || textAt(voice, "locale"),
    displayName: textAt(voice, "displayName"),
    plugin: textAt(voice, "plugin") || record.key,
    config: configOf(dig(voice, "config")),
  }));
}

/** The stored configuration; older versions and other devices store it as JSON text. */
export function configOf(stored: unknown): PluginConfig {
  try {
    const config: unknown = typeof stored === "string" ? JSON.parse(stored) : stored;
    const fields = Object.entries(config ?? {}).filter(([, value]) => value !== null && value !== undefined);
    return Object.fromEntries(fields.map(([field, value]) => [field, String(value)]));
  } catch {
    return {};
  }
}

function split(record: PluginRecord): { plain: PluginRecord; secrets: Map<string, string> } {
  const own = splitSecrets("plugins", configOf(record.config));
  const voices = voicesOf(record).map((voice) => ({ voice, ...splitSecrets("plugins", voice.config) }));
  const voiceList = record.voiceList
    ? voices.map(({ voice, plain }) => ({ ...voice, config: plain }))
    : undefined;
  // Where the copies in the voices differ from the plugin's own values, the plugin's values are newer.
  const secrets = new Map([...voices, own].flatMap((part) => [...part.secrets]));
  return { plain: { ...record, config: own.plain, voiceList }, secrets };
}
