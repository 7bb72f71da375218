// Reads a reader setting as a typed value, or its default. To find out whether a value is stored at all, use
// `ConfigService.getReaderConfig`.

import { ConfigService, type ConfigStore } from "./configService";
import {
  readerSettings,
  type Setting,
  type SettingKey,
  type SettingValues,
  type SwitchKey,
} from "./readerSettings";

type Store = Pick<ConfigStore, "getReaderConfig">;

const table: { [Key in SettingKey]: Setting<SettingValues[Key]> } = readerSettings;

export function setting<Key extends SettingKey>(key: Key, store: Store = ConfigService): SettingValues[Key] {
  return readSetting(key, store.getReaderConfig(key) ?? "");
}

/** Converts a stored text to the setting's type. */
export function readSetting<Key extends SettingKey>(key: Key, stored: string): SettingValues[Key] {
  return table[key].read(stored);
}

export function isOn(key: SwitchKey, store: Store = ConfigService): boolean {
  return setting(key, store) === "yes";
}
