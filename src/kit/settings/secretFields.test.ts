/*
 * Checks the path of a record's secrets: split from the plain fields, stored under
 * `group.record.field`, joined again on reading, and deleted. A map in memory stands in for the
 * secure store, so the tests can look at its keys directly. Much of this concerns the address
 * digest stored beside the secrets, which decides whether a join returns them.
 */
import { expect, test } from "vitest";
import { deleteSecrets, joinSecrets, type SecretStore, splitSecrets, storeSecrets } from "./secretFields";

function memoryStore() {
  const items = new Map<string, string>();
  const store: SecretStore = {
    getToken: async (key) => items.get(key),
    setToken: async (key, value) => items.set(key, value),
    deleteToken: async (key) => items.delete(key),
  };
  return { items, store };
}

test("a record's secrets are stored in the secure store and joined again", async () => {
  const { items, store } = memoryStore();
  // The empty `apiKey` still counts as a secret: it leaves the plain part, and storing it deletes
  // its key. The joined record therefore has no `apiKey` at all.
  const config = { endpoint: "https://api.example", secretKey: "s3cret", apiKey: "" };

  const { plain, secrets } = splitSecrets("plugins", config);
  await storeSecrets(store, "plugins", "tencent", plain, secrets);

  expect(plain).toEqual({ endpoint: "https://api.example" });
  expect(items.get("plugins.tencent.secretKey")).toBe("s3cret");
  expect(await joinSecrets(store, "plugins", "tencent", plain)).toEqual({ ...plain, secretKey: "s3cret" });
  expect(await joinSecrets(store, "plugins", "other", { token: "old" })).toEqual({ token: "old" });

  await deleteSecrets(store, "plugins", "tencent");
  // Zero also means that the address digest is gone, not just the secret.
  expect(items.size).toBe(0);
});

test("an empty secret is deleted, a missing one is kept", async () => {
  const { items, store } = memoryStore();
  const save = (record: object) => {
    const { plain, secrets } = splitSecrets("thirdpartyToken", record);
    return storeSecrets(store, "thirdpartyToken", "ankiSyncConfig", plain, secrets);
  };
  await save({ apiKey: "a", token: "b" });
  // `token` is absent from this record, so its key is not touched. With no secret that has a
  // value, the address step is skipped as well.
  await save({ apiKey: "" });

  const fields = ["apiKey", "token"].map((field) => items.get(`thirdpartyToken.ankiSyncConfig.${field}`));
  expect(fields).toEqual([undefined, "b"]);
});

test.each([
  ["opdsCatalogs", "password", { url: "https://books.example/opds" }, { url: "https://evil.example/opds" }],
  ["aiModelConfig", "apiKey", { endpoint: "https://ai.example/v1" }, { endpoint: "http://ai.example/v1" }],
  ["plugins", "apiKey", { baseUrl: "https://tts.example" }, { baseUrl: "https://tts.example:8443" }],
  ["plugins", "apiKey", { region: "eastus" }, { region: "evil.example/" }],
  ["thirdpartyToken", "apiKey", { host: "127.0.0.1", port: "8765" }, { host: "127.0.0.1", port: "1@evil" }],
  ["thirdpartyToken", "token", { serverUrl: "https://notes.example" }, { serverUrl: "" }],
] as const)(
  "a secret of %s does not follow its record from %o to another server",
  async (group, field, own, other) => {
    const { items, store } = memoryStore();
    await storeSecrets(store, group, "r", own, new Map([[field, "old"]]));
    const read = (plain: object) => joinSecrets(store, group, "r", plain);
    // Another device has changed the server's address; the synced record has no secrets.
    await storeSecrets(store, group, "r", other, new Map());
    // Storing an empty map leaves the old digest in place. It differs from that of `other`, so the
    // plain record comes back alone.
    expect(await read(other)).toEqual(other);
    expect(await read({ ...own, title: "New" })).toEqual({ ...own, title: "New", [field]: "old" });
    await storeSecrets(store, group, "r", other, new Map([[field, "new"]]));
    // A new secret for a different address first deletes all the record's old ones and replaces
    // the digest. From then on it is the original address that gets no secret.
    expect([await read(other), await read(own)]).toEqual([{ ...other, [field]: "new" }, own]);
    await deleteSecrets(store, group, "r");
    expect(items.size).toBe(0);
  },
);

test("a secret from an older version is bound to the address with which it is first read", async () => {
  const { items, store } = memoryStore();
  // Written directly, without an address digest. The first read below stores one, so the order of
  // the three reads matters.
  items.set("opdsCatalogs.r.password", "old");
  const read = (url: string) => joinSecrets(store, "opdsCatalogs", "r", { url });
  expect(await read("https://books.example/opds")).toHaveProperty("password");
  expect(await read("https://evil.example/opds")).not.toHaveProperty("password");
  expect(await read("https://books.example/new")).toHaveProperty("password");
});
