// Splits records that contain credentials in two: the plain fields stay with the other records, the secrets go to the
// secure store, each under `group.record.field`. Only the plain fields are synced and backed up.
//
// Another device can therefore change the server address in a record. To keep a password from being sent to a different
// server, each secret is valid only for the address that it was entered for.

import { textAt } from "../util/dig";
import { generateSHA256Hash } from "../util/sha256";

/** `maskSecrets` has its own rule for names of secrets, which has to cover these. */
export const secretFields = {
  aiModelConfig: ["apiKey"],
  opdsCatalogs: ["password"],
  plugins: ["apiKey", "accessKeySecret", "appSecret", "secretAccessKey", "secretKey", "token"],
  thirdpartyToken: ["passwordHash", "token", "accessToken", "apiKey"],
} as const;

/** Fields that determine which server a record's secrets are sent to. */
const addressFields = ["url", "serverUrl", "baseUrl", "endpoint", "host", "port", "region", "providerId"];

export type SecretGroup = keyof typeof secretFields;

export const isSecretGroup = (name: string): name is SecretGroup => Object.hasOwn(secretFields, name);

/** The secure store's methods that this module needs. */
export interface SecretStore {
  getToken(key: string): Promise<string | null | undefined>;
  setToken(key: string, value: string): Promise<unknown>;
  deleteToken(key: string): Promise<unknown>;
}

/** Returns the record's plain fields and its secrets. The record itself is not changed. */
export function splitSecrets<Fields extends object>(
  group: SecretGroup,
  record: Fields,
): { plain: Partial<Fields>; secrets: Map<string, string> } {
  const plain: Partial<Fields> = { ...record };
  const secrets = new Map<string, string>();
  for (const field of secretFields[group]) {
    const value: unknown = Reflect.get(record, field);
    if (value !== undefined && value !== null) secrets.set(field, String(value));
    Reflect.deleteProperty(plain, field);
  }
  return { plain, secrets };
}

/** Stores a record's secrets. An empty secret is deleted; a missing one is kept, unless the address has changed. */
export async function storeSecrets(
  store: SecretStore,
  group: SecretGroup,
  recordKey: string,
  record: object,
  secrets: ReadonlyMap<string, string>,
): Promise<void> {
  if ([...secrets.values()].some(Boolean)) {
    const address = await addressOf(record);
    const key = secretKey(group, recordKey, ADDRESS);
    const former = await store.getToken(key);
    if (former && former !== address) await deleteSecrets(store, group, recordKey);
    if (former !== address) await store.setToken(key, address);
  }
  for (const [field, value] of secrets) {
    const key = secretKey(group, recordKey, field);
    await (value ? store.setToken(key, value) : store.deleteToken(key));
  }
}

/**
 * Returns the complete record. If the secure store lacks a secret, one in the plain record is used: older versions
 * stored it there.
 */
export async function joinSecrets<Fields extends object>(
  store: SecretStore,
  group: SecretGroup,
  recordKey: string,
  plain: Fields,
): Promise<Fields> {
  const values = await Promise.all(
    secretFields[group].map((field) => store.getToken(secretKey(group, recordKey, field))),
  );
  const found = secretFields[group].flatMap((field, index) =>
    values[index] ? [[field, values[index]]] : [],
  );
  if (found.length === 0) return plain;
  const key = secretKey(group, recordKey, ADDRESS);
  const [own, address] = await Promise.all([store.getToken(key), addressOf(plain)]);
  // Older versions stored no address.
  if (!own) await store.setToken(key, address);
  else if (own !== address) return plain;
  return { ...plain, ...Object.fromEntries(found) };
}

/** Call this when a record is deleted. */
export async function deleteSecrets(
  store: SecretStore,
  group: SecretGroup,
  recordKey: string,
): Promise<void> {
  for (const field of [...secretFields[group], ADDRESS])
    await store.deleteToken(secretKey(group, recordKey, field));
}

const ADDRESS = "address";

/**
 * A digest of the address fields. Not plain text, because every value in the secure store is masked in log messages.
 */
function addressOf(record: object): Promise<string> {
  const places = addressFields.map((field) => {
    const text = textAt(record, field).trim();
    return /^https?:\/\/[^/?#]*/i.exec(text)?.[0].toLowerCase() ?? text;
  });
  return generateSHA256Hash(places.join("\n"));
}

function secretKey(group: SecretGroup, recordKey: string, field: string): string {
  return `${group}.${recordKey}.${field}`;
}
