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

test("a record's secrets go to the secure store and come back", async () => {
  const { items, store } = memoryStore();
  const config = { endpoint: "https://api.example", secretKey: "s3cret", apiKey: "" };

  const { plain, secrets } = splitSecrets("plugins", config);
  await storeSecrets(store, "plugins", "tencent", secrets);

  expect(plain).toEqual({ endpoint: "https://api.example" });
  expect([...items]).toEqual([["plugins.tencent.secretKey", "s3cret"]]);
  expect(await joinSecrets(store, "plugins", "tencent", plain)).toEqual({ ...plain, secretKey: "s3cret" });
  expect(await joinSecrets(store, "plugins", "other", { token: "old" })).toEqual({ token: "old" });

  await deleteSecrets(store, "plugins", "tencent");
  expect(items.size).toBe(0);
});

test("an emptied secret is forgotten, one that is not given stays", async () => {
  const { items, store } = memoryStore();
  const save = (record: object) =>
    storeSecrets(store, "thirdpartyToken", "ankiSyncConfig", splitSecrets("thirdpartyToken", record).secrets);
  await save({ apiKey: "a", token: "b" });
  await save({ apiKey: "" });

  expect([...items]).toEqual([["thirdpartyToken.ankiSyncConfig.token", "b"]]);
});
