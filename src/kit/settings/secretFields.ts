// Records with credentials are kept in two halves: the plain fields with the other records, the secret
// ones in the secure store, each under `group.record.field`. Only the plain half syncs or is backed up.

export const secretFields = {
  aiModelConfig: ["apiKey"],
  opdsCatalogs: ["password"],
  plugins: ["apiKey", "accessKeySecret", "appSecret", "secretAccessKey", "secretKey", "token"],
  thirdpartyToken: ["passwordHash", "token", "accessToken", "apiKey"],
} as const;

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

/** Stores the secret fields; an empty one is removed, one that is not given stays. */
export async function storeSecrets(
  store: SecretStore,
  group: SecretGroup,
  recordKey: string,
  secrets: ReadonlyMap<string, string>,
): Promise<void> {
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
  return { ...plain, ...Object.fromEntries(found) };
}

/** For a record that is deleted. */
export async function deleteSecrets(
  store: SecretStore,
  group: SecretGroup,
  recordKey: string,
): Promise<void> {
  for (const field of secretFields[group]) await store.deleteToken(secretKey(group, recordKey, field));
}

function secretKey(group: SecretGroup, recordKey: string, field: string): string {
  return `${group}.${recordKey}.${field}`;
}
