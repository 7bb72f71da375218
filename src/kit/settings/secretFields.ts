// Records with credentials are kept in two halves: the plain fields with the other records, the secret
// ones in the secure store, each under `group.record.field`. Only the plain half syncs or is backed up.
//
// So another device may change where a record leads. Secrets count only for the address that they were given for.

import { textAt } from "../util/dig";
import { generateSHA256Hash } from "../util/sha256";

export const secretFields = {
  aiModelConfig: ["apiKey"],
  opdsCatalogs: ["password"],
  plugins: ["apiKey", "accessKeySecret", "appSecret", "secretAccessKey", "secretKey", "token"],
  thirdpartyToken: ["passwordHash", "token", "accessToken", "apiKey"],
} as const;

/** Each of them can lead to another server. */
const addressFields = ["url", "serverUrl", "baseUrl", "endpoint", "host", "port", "region", "providerId"];

export type SecretGroup = keyof typeof secretFields;

export const isSecretGroup = (name: string): name is SecretGroup => Object.hasOwn(secretFields, name);

/** The secure store's operations that are needed here. */
export interface SecretStore {
  getToken(key: string): Promise<string | null | undefined>;
  setToken(key: string, value: string): Promise<unknown>;
  deleteToken(key: string): Promise<unknown>;
}

/** The plain half, and the secret fields that the record holds. The record stays as it is. */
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

/** Stores the secret fields of a record; an empty one is removed, one that is not given stays unless the address is new. */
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
 * The whole record. A secret that the plain half still holds (an older version stored it there) counts
 * where the secure store has none.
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
  // An older version has stored none.
  if (!own) await store.setToken(key, address);
  else if (own !== address) return plain;
  return { ...plain, ...Object.fromEntries(found) };
}

/** For a record that is deleted. */
export async function deleteSecrets(
  store: SecretStore,
  group: SecretGroup,
  recordKey: string,
): Promise<void> {
  for (const field of [...secretFields[group], ADDRESS])
    await store.deleteToken(secretKey(group, recordKey, field));
}

const ADDRESS = "address";

/** Where a record's secrets go. A digest, since all that the secure store holds is masked in messages. */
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
