/*
 * Checks how services and AI models are saved, deleted and asked for keys, and how a provider's
 * model list is read. Model lists come from a small local HTTP server whose answer each case sets
 * beforehand, and toasts are collected in an array instead of being displayed. The records and
 * settings are shared by the tests and not reset between them, so the order counts: a test that
 * stores a service either deletes it or leaves it for later ones to see.
 */
import { createServer, type IncomingHttpHeaders } from "node:http";
import { afterAll, beforeEach, expect, it } from "vitest";
import { saveParser } from "@/components/customise/txtParsers";
import { ConfigService, type SyncRecordKey } from "@/kit/settings/configService";
import { setting } from "@/kit/settings/setting";
import { serviceRecords } from "@/services/integrations/outsideServices";
import { recordAddress } from "@/services/records/databaseService";
import { deletePlugin, voicesOf } from "@/services/records/pluginRecords";
import { setToastDisplay } from "@/services/toast";
import { usePluginStore } from "@/stores/pluginStore";
import { listen, portOf } from "../../../host/listen";
import { storeSettings } from "../../../test/settings";
import { testPlugin } from "../../../test/testRecords";
import { saveModel } from "../answers/aiModels";
import { getBuiltinPluginDefinition } from "../catalogue";
import { chosenEngine } from "../lookup/translation";
import { handleFetchModels, lacksKey as modelLacksKey, needsKey } from "./modelList";
import { lacksKey, saveService, startValues } from "./servicePlugins";

/**
 * What the server answers to the next request. A test must set it before it sends one.
 */
let reply: [status: number, body: unknown];
/**
 * The headers of the latest request, kept to see how the key was sent.
 */
let headers: IncomingHttpHeaders;
let shown: string[];
const server = createServer((request, response) => {
  headers = request.headers;
  response.writeHead(reply[0]).end(JSON.stringify(reply[1]));
});
// Port 0 lets the system pick a free one. The server must be listening before `endpoint` is built,
// since the port is not known until then.
await listen(server, 0, "127.0.0.1");
afterAll(() => void server.close());
const endpoint = `http://127.0.0.1:${portOf(server)}/v1`;
setToastDisplay({ show: ({ text }) => shown.push(text), hide: () => {} });
// `show` looks up the variable at each call, so toasts land in the new array and each test sees
// only its own.
beforeEach(() => {
  shown = [];
});

// A private address needs no key, and neither does a provider whose usual server is local, even at
// a public address. "localhost.example" only begins like a local name, so it does need one. With
// an empty endpoint the provider's usual address decides.
it.each([
  ["custom", "http://192.168.1.20:8080/v1", false],
  ["ollama", "https://my.example/v1", false],
  ["custom", "https://localhost.example/v1", true],
  ["openai", "", true],
])("a model of %s at %j needs a key: %s", (providerId, endpoint, wanted) => {
  expect(needsKey({ providerId, endpoint })).toBe(wanted);
});

// The first case shows that the list is sorted and that an `id` goes before a `display_name`: the
// entry "a" is not listed as "Z". An empty list and an answer without a list are told apart by
// their messages.
it.each([
  [200, { data: [{ id: "b" }, { id: "a", display_name: "Z" }] }, ["a", "b"], "Fetched models: 2"],
  [200, { models: [] }, [], "No models found"],
  [200, { other: 1 }, [], "Anthropic gives no usable answer."],
  [401, {}, [], "Anthropic does not accept the login."],
])("reads the model list %s %j", async (status, body, labels, told) => {
  reply = [status, body];
  const models = await handleFetchModels({ providerId: "anthropic", endpoint, apiKey: "key" });
  expect(models.map(({ label }) => label)).toEqual(labels);
  // Only the first toast is compared, because an empty list brings a second one with advice.
  expect(shown[0]).toContain(told);
  // This provider takes the key in its own header, and it must not be sent as a bearer token as
  // well.
  expect([headers["x-api-key"], headers.authorization]).toEqual(["key", undefined]);
});

/**
 * Saves as the form would: the start values first, then what the test types over them. An unknown
 * key gives undefined.
 */
function save(key: string, typed: Record<string, string>, isNew = true) {
  const definition = getBuiltinPluginDefinition(key);
  return definition && saveService(definition, { ...startValues(definition), ...typed }, isNew);
}

it("knows services and models that another device has brought without their keys", async () => {
  // Builds a record whose config has no key, as it would arrive from another device.
  const lacking = (key: string, config: Record<string, string>) => lacksKey(testPlugin({ key, config }));
  expect(await lacking("deepl-translate-plugin", { keyType: "free" })).toBe(true);
  expect(await lacking("libre-translate-plugin", { baseUrl: "https://libre.example" })).toBe(false);
  expect(await save("deepl-translate-plugin", { keyType: "free", apiKey: "own" })).toBe(true);
  // The same record without a key no longer counts as lacking one, because the save before has
  // stored the key on this device and `lacksKey` adds it.
  expect(await lacking("deepl-translate-plugin", { keyType: "free" })).toBe(false);
  // Removes the service with its key, so that later tests do not find it.
  await deletePlugin("deepl-translate-plugin");
  await usePluginStore.getState().fetchPlugins();

  const model = { key: "7", displayName: "Mine", config: { providerId: "openai", endpoint: "" } };
  expect(await modelLacksKey(model)).toBe(true);
  expect(await modelLacksKey({ ...model, config: { providerId: "ollama", endpoint: "" } })).toBe(false);
});

const deepl = "deepl-translate-plugin";
const settingAddress = (name: string, key: string) => ({
  type: "config",
  catergory: "objectConfig",
  name,
  key,
});

// Each row gives a name, the address of the sync record and a function that saves a key and one
// other value. The chapter parser has no key and ignores that argument.
it.each<[string, SyncRecordKey, (key: string, text: string) => unknown]>([
  [
    "a translation service",
    recordAddress("plugins", deepl),
    (apiKey, keyType) => save(deepl, { apiKey, keyType }, false),
  ],
  [
    "an AI model",
    settingAddress("aiModelConfig", "7"),
    (apiKey, modelId) =>
      saveModel({ providerId: "custom", endpoint, modelName: "Mine", modelId, apiKey }, "7"),
  ],
  [
    "an outside service",
    settingAddress("thirdpartyToken", "siyuanSyncConfig"),
    (token, notebook) => serviceRecords.write("siyuanSyncConfig", { token, notebook }),
  ],
  [
    "a chapter parser",
    settingAddress("txtParsers", "Acts"),
    (_, regex) => saveParser({ name: "Acts", oldName: "Acts", regex }),
  ],
])("undoes no change of %s by another device where at most the key is new", async (_, address, confirm) => {
  // The first row saves with `isNew` false, so the service has to exist already.
  await save(deepl, { keyType: "free", apiKey: "own" });
  await confirm("own", "free");
  const known = ConfigService.getSyncRecord(address);
  expect(known.time).toBeGreaterThan(0);
  // Only the key differs from the save before, so the sync record must keep its time. A later time
  // would make this save look newer than a change that another device has made since.
  await confirm("new", "free");
  expect(ConfigService.getSyncRecord(address)).toEqual(known);
  // Now the other value differs as well, which is a real change and must move the time on.
  await confirm("new", "pro");
  expect(ConfigService.getSyncRecord(address).time).toBeGreaterThan(known.time);
  await deletePlugin(deepl);
});

it("asks for a key only where a service needs one", async () => {
  // The key is a single space, which is trimmed to nothing and so counts as not filled in.
  expect(await save("deepl-translate-plugin", { keyType: "free", apiKey: " " })).toBe(false);
  expect(await save("libre-translate-plugin", {})).toBe(true);
  expect(usePluginStore.getState().plugins.map(({ key }) => key)).toEqual(["libre-translate-plugin"]);
});

it("gives a service's voices its changed settings", async () => {
  await save("openai-tts-voice-plugin", { apiKey: "key", model: "old" });
  // The second save changes the existing service. Its voices must all carry the new model,
  // trimmed, and none may keep "old".
  await save("openai-tts-voice-plugin", { apiKey: "key", model: " new " }, false);
  const voices = usePluginStore.getState().ttsPlugins.flatMap(voicesOf);
  expect([...new Set(voices.map(({ config }) => config.model))]).toEqual(["new"]);
});

it("sends no text to a service that was deleted, and forgets that it was chosen", async () => {
  const [key, engine] = ["libre-translate-plugin", "openai-tts-voice-plugin"];
  storeSettings({ isEnableTrans: "yes", defaultTranslator: key, speechEngine: engine, speechVoice: "alloy" });
  // As after a sync that has brought the deletion.
  usePluginStore.setState({ translationPlugins: [] });
  // The settings still name the service, but the store no longer has it. The engine must then
  // answer with a request to choose a translator and not pass the text on.
  const { translate, start } = chosenEngine();
  expect(await translate("secret", start)(() => {}, new AbortController().signal)).toBe(
    "Please select a thirdparty translator",
  );
  for (const gone of [key, engine]) expect(await deletePlugin(gone)).toBe(true);
  // The speech engine falls back to "system", while the translator and the voice are left without
  // a choice.
  expect([setting("defaultTranslator"), setting("speechEngine"), setting("speechVoice")]).toEqual([
    "",
    "system",
    "",
  ]);
});
