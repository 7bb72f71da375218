// Stores reader settings from a test's table.

import { ConfigService } from "@/kit/settings/configService";
import { readerSettings, type SettingKey } from "@/kit/settings/readerSettings";

/**
 * Only own properties count, so an inherited name such as "toString" is no setting.
 */
const isKey = (key: string): key is SettingKey => Object.hasOwn(readerSettings, key);

export function storeSettings(settings: Record<string, string | undefined>): void {
  for (const [key, value] of Object.entries(settings)) {
    // Throws at the first unknown key; the entries before it are stored by then.
    if (!isKey(key)) throw new Error(`There is no setting ${key}`);
    ConfigService.setReaderConfig(key, value);
  }
}

export const clearSettings = (): void => ConfigService.removeItem("readerConfig");
