// What the user entered for each outside service. The settings hold a record without its secret fields; these are in
// the secure store.

import type { ConfigStore } from "../settings/configService";
import { joinSecrets, type SecretStore, splitSecrets, storeSecrets } from "../settings/secretFields";
import { textAt } from "../util/dig";

const GROUP = "thirdpartyToken";

export type ServiceRecord = Readonly<Record<string, string | undefined>>;

export class ServiceRecords {
  constructor(
    readonly settings: ConfigStore,
    private readonly secrets: SecretStore,
  ) {}

  /** Empty where nothing is stored. Rejects when the secure store cannot be read. */
  read(key: string): Promise<ServiceRecord> {
    return joinSecrets(this.secrets, GROUP, key, this.plain(key));
  }

  /** Takes the place of the whole record. */
  async write(key: string, record: ServiceRecord): Promise<void> {
    const { plain, secrets } = splitSecrets(GROUP, record);
    await storeSecrets(this.secrets, GROUP, key, plain, secrets);
    this.settings.editObjectConfig(key, plain, GROUP);
  }

  /** Adds an id that was looked up with a record, unless the user has changed that meanwhile. */
  async remember(key: string, used: ServiceRecord, field: string, id: string): Promise<void> {
    const now = await this.read(key);
    if (JSON.stringify(now) === JSON.stringify(used)) await this.write(key, { ...now, [field]: id });
  }

  private plain(key: string): ServiceRecord {
    const stored: unknown = this.settings.getObjectConfig(key, GROUP, {});
    if (typeof stored !== "object" || !stored) return {};
    return Object.fromEntries(Object.keys(stored).map((field) => [field, textAt(stored, field)]));
  }
}
