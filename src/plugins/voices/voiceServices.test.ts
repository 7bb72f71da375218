/*
 * Runs every speech service against one local server that plays all the outside hosts. A table
 * tells, for each service, which calls are admitted, what is answered and what the request must
 * hold. The server stores the body of the latest speech call in `sent`, and the main test reads it
 * after each clip is made. That test saves a plugin, lists its voices, speaks with the last one
 * and then tries a wrong key; the others cover base addresses, separate clips and keys that arrive
 * with a synced row.
 */
import { afterAll, expect, it } from "vitest";
import { files } from "@/device/storage/files";
import { secretFields } from "@/kit/settings/secretFields";
import { DatabaseService } from "@/services/records/databaseService";
import { savePlugin, voicesOf, withSecrets } from "@/services/records/pluginRecords";
import { usePluginStore } from "@/stores/pluginStore";
import { type Call, isSigned, startOutsideHosts } from "../../../test/servers/outsideHosts";
import { testPlugin } from "../../../test/testRecords";
import { createBuiltinVoicePluginRecord, getBuiltinPluginDefinition, type VoiceKey } from "../catalogue";
import { getVoicePlugin } from "../registry";

/**
 * The "&" shows whether SSML is escaped, and the "ë" whether text beyond ASCII survives the way.
 */
const text = "Tom & Zoë";
const KEY = "testsecret";
/**
 * Stands for the audio as plain text, so that a clip can be read back and compared as a string.
 */
const sound = "RIFF sound";
const base64 = (plain: string) => Buffer.from(plain).toString("base64");
/**
 * Builds a check that the named header is exactly the prefix and the key. Names are given in lower
 * case, as the calls hold them.
 */
const header =
  (name: string, prefix = "") =>
  ({ headers }: Call) =>
    headers[name] === prefix + KEY;
const bearer = header("authorization", "Bearer ");

/**
 * One row of the table: how the played service behaves and what the test expects of it.
 */
interface Service {
  /**
   * Host and path without the scheme. Speech is answered at exactly this address.
   */
  at: string;
  admits: (call: Call) => boolean;
  /** The range of the field "speed"; the service refuses any other. */
  speeds?: [least: number, most: number];
  /** At three times the speed, with the last of its voices. */
  sent: string | object;
  /**
   * Left out where the service sends the bare sound.
   */
  answer?: string | object;
  /**
   * Left out where the voices come from a fixed table and no request is made.
   */
  list?: [path: string, answer: object];
  /**
   * Checks the number of voices and the last of them, which is also the voice that speaks.
   */
  last: [count: number, displayName: string, gender: string, locale: string];
}

/**
 * Typed by `VoiceKey`, so a service that is added to the catalogue without a row here fails the
 * type check.
 */
const services: Record<VoiceKey, Service> = {
  "azure-tts-voice-plugin": {
    at: "eastus.tts.speech.microsoft.com/cognitiveservices/v1",
    admits: header("ocp-apim-subscription-key"),
    sent: "<speak version='1.0' xml:lang='en-US'><voice name='de-Amala'><prosody rate='100%'>Tom &amp; Zoë</prosody></voice></speak>",
    list: [
      "/cognitiveservices/voices/list",
      [{ ShortName: "de-Amala", LocalName: "Amala", Gender: "Female", Locale: "de-DE" }],
    ],
    last: [1, "Microsoft Azure - Amala (de-DE) - Female", "female", "de-DE"],
  },
  "amazon-polly-voice-plugin": {
    at: "polly.us-east-1.amazonaws.com/v1/speech",
    // The secret itself is not sent here, so the signature is checked instead. AWS derives its
    // signing key from "AWS4" followed by the secret.
    admits: (call) => isSigned(call, `AWS4${KEY}`, "x-amz-date"),
    sent: {
      Engine: "standard",
      VoiceId: "Hans",
      Text: '<speak><prosody rate="200%">Tom &amp; Zoë</prosody></speak>',
    },
    list: ["/v1/voices", { Voices: [{ Id: "Hans", Name: "Hans", Gender: "Male", LanguageCode: "de-DE" }] }],
    last: [1, "Amazon Polly - Hans (de-DE) - Male", "male", "de-DE"],
  },
  "openai-tts-voice-plugin": {
    at: "api.openai.com/v1/audio/speech",
    admits: bearer,
    speeds: [0.25, 4],
    sent: { model: "gpt-4o-mini-tts", input: text, voice: "cedar", speed: 3 },
    last: [13, "OpenAI TTS - cedar", "male", "en"],
  },
  "zhipu-tts-voice-plugin": {
    at: "open.bigmodel.cn/api/paas/v4/audio/speech",
    admits: bearer,
    speeds: [0.5, 2],
    sent: { input: text, voice: "luodo", response_format: "wav", speed: 2 },
    last: [7, "Zhipu TTS - luodo (zh-CN) - Male", "male", "zh-CN"],
  },
  "elevenlabs-tts-voice-plugin": {
    at: "api.elevenlabs.io/v1/text-to-speech/v7",
    admits: header("xi-api-key"),
    speeds: [0.7, 1.2],
    sent: { text, voice_settings: { speed: 1.2 } },
    list: ["/v2/voices", { voices: [{ voice_id: "v7", name: "Kim" }] }],
    last: [1, "ElevenLabs - Kim", "unknown", ""],
  },
  "grok-tts-voice-plugin": {
    at: "api.x.ai/v1/tts",
    admits: bearer,
    sent: { text, voice_id: "leo", language: "vi" },
    last: [100, "Grok TTS - Leo (Vietnamese)", "male", "vi"],
  },
  "minimax-tts-voice-plugin": {
    at: "api.minimaxi.com/v1/t2a_v2",
    admits: bearer,
    speeds: [0.5, 2],
    sent: { text, voice_setting: { voice_id: "Mandarin_Lady", speed: 2 } },
    answer: { data: { audio: Buffer.from(sound).toString("hex") } },
    list: [
      "/v1/get_voice",
      { system_voice: [{ voice_id: "a" }], voice_generation: [{ voice_id: "Mandarin_Lady" }] },
    ],
    last: [2, "MiniMax TTS - Mandarin_Lady", "female", "zh-CN"],
  },
  "mimo-tts-voice-plugin": {
    at: "api.xiaomimimo.com/v1/chat/completions",
    admits: header("api-key"),
    sent: { messages: [{ role: "assistant", content: text }], audio: { voice: "Dean" } },
    answer: { choices: [{ message: { audio: { data: base64(sound) } } }] },
    last: [9, "MiMo TTS - Dean - Male (en-US)", "male", "en-US"],
  },
  "qwen-tts-voice-plugin": {
    at: "dashscope.aliyuncs.com/api/v1/services/aigc/multimodal-generation/generation",
    admits: bearer,
    sent: { input: { text, voice: "Kiki" }, parameters: { speech_rate: 500 } },
    answer: { output: { audio: { url: "https://files.example/clip" } } },
    last: [22, "Qwen TTS - 粤语-阿清 Kiki (zh-YUE) - Female", "female", "zh-YUE"],
  },
  "volcengine-tts-voice-plugin": {
    at: "openspeech.bytedance.com/api/v3/tts/unidirectional",
    admits: header("x-api-key"),
    sent: { req_params: { text, audio_params: { speech_rate: 100 } } },
    answer: `{"data":"${base64("RIFF ")}"}\nnoise\n\n{"code":0,"data":"${base64("sound")}"}\n{"code":20000000}`,
    last: [280, "Volcengine TTS - 自信青年 2.0 (zh-CN)", "male", "zh-CN"],
  },
};
const keys = Object.keys(services) as VoiceKey[];

/**
 * Shared by the server and the main test. Each speech call overwrites it.
 */
let sent = "";
const server = await startOutsideHosts((call) => {
  // The second step of a Qwen clip. It comes before the key check because that request carries no
  // key.
  if (call.at === "files.example/clip") return { body: sound };
  const host = call.at.split("/")[0];
  // Matched by host alone, so that a wrong path still finds its service and ends in a 404.
  const service = Object.values(services).find(({ at }) => at.startsWith(`${host}/`));
  // The message repeats the wrong key on purpose, so that the test can see it masked.
  if (!service?.admits(call))
    return { status: 401, body: { error: { message: "Incorrect key wrong-secret" } } };
  // Answered before `sent` is set, so that listing voices leaves the last speech body in place.
  if (call.at === `${host}${service.list?.[0]}`) return { body: service.list?.[1] };
  sent = call.text;
  // Searched in the raw text, since some bodies are XML and not JSON. A body without the field
  // counts as speed 1.
  const speed = Number(/"speed":([\d.]+)/.exec(sent)?.[1] ?? 1);
  // Without a range the speed is its own limit and passes.
  const [least, most] = service.speeds ?? [speed, speed];
  if (speed < least || speed > most) return { status: 400, body: { detail: { status: "invalid_speed" } } };
  // Speech at any other path of a known host gets a 404, so a wrongly joined address fails the
  // test.
  return call.at === service.at ? { body: service.answer ?? sound } : { status: 404 };
});
afterAll(() => server.stop());

/**
 * Puts the same secret in every secret field, whichever one a service reads. The id comes last, so
 * that it would win over a secret of the same name.
 */
const configOf = (secret: string) => ({
  ...Object.fromEntries(secretFields.plugins.map((field) => [field, secret])),
  accessKeyId: "testid",
});

// The steps build on each other: the plugin must be saved before its voices can be fetched, and
// the voice found there supplies the settings for speaking.
it.each(keys)("%s is added, keeps its key out of the table, and speaks", async (key) => {
  const [plugin, definition] = [getVoicePlugin(key, server.client), getBuiltinPluginDefinition(key)];
  if (!plugin || !definition) throw new Error("unknown");
  await savePlugin(
    createBuiltinVoicePluginRecord(definition, configOf(KEY), await plugin.getTTSVoice(configOf(KEY))),
    true,
  );
  // The whole row is searched as text, so a key left in any nested voice setting is found as well.
  expect(JSON.stringify(await DatabaseService.getRecord(key, "plugins"))).not.toContain(KEY);

  const voices = (await usePluginStore.getState().fetchPlugins())
    .filter((record) => record.key === key)
    .flatMap(voicesOf);
  // The last voice differs from the default in `speak`, so the request shows that the chosen
  // settings were used.
  const voice = voices.at(-1);
  expect([voices.length, voice?.displayName, voice?.gender, voice?.locale]).toEqual(services[key].last);
  // Speed 3 is beyond what several services take, so this also proves that it is brought into
  // range: ElevenLabs must get 1.2. The stored key has to be put back first, since the record no
  // longer holds it.
  expect(
    await files.readText(await plugin.getAudioPath(text, 3, await withSecrets(key, voice?.config))),
  ).toBe(sound);
  // Copied now, as the next clip overwrites `sent`.
  const spoken = sent;
  // Tries the lower end. The server refuses a speed below the range, so it must be raised, for
  // Zhipu to 0.5.
  await plugin.getAudioPath(text, 0.25, await withSecrets(key, voice?.config));
  const expected = services[key].sent;
  // SSML has to match to the letter; a JSON body may hold more fields than the table names.
  if (typeof expected === "string") expect(spoken).toBe(expected);
  else expect(JSON.parse(spoken)).toMatchObject(expected);

  // The wrong secret is spread last and so replaces the right one. The error must keep the status
  // and message but mask the secret.
  await expect(
    plugin.getAudioPath(text, 1, { ...voice?.config, ...configOf("wrong-secret") }),
  ).rejects.toThrow("401: Incorrect key ***");
});

// Covers a bare host, a trailing slash, the version path, spaces without a scheme, and the full
// address. All must lead to the one path that the server answers with sound.
it.each([
  "https://api.openai.com",
  "https://api.openai.com/",
  "https://api.openai.com/v1",
  " api.openai.com/v1/ ",
  "https://api.openai.com/v1/audio/speech",
])("finds a service at the address %j", async (baseUrl) => {
  const config = { apiKey: KEY, baseUrl, model: "gpt-4o-mini-tts", voiceName: "nova" };
  const clip = getVoicePlugin("openai-tts-voice-plugin", server.client)?.getAudioPath(text, 1, config);
  expect(await files.readText((await clip) ?? "")).toBe(sound);
});

it("keeps a clip for each voice, language and speed", async () => {
  const speak = (speed: number, voiceId: string, language: string) =>
    getVoicePlugin("grok-tts-voice-plugin", server.client)?.getAudioPath(text, speed, {
      apiKey: KEY,
      voiceId,
      language,
    });
  // The last three clips differ from the first in one respect each, so a shared path would show
  // which part is left out of it. They are made at once, so they must not overwrite each other
  // either.
  const clips = await Promise.all([
    speak(1, "eve", "en"),
    speak(2, "eve", "en"),
    speak(1, "rex", "en"),
    speak(1, "eve", "fr"),
  ]);
  expect(new Set(clips).size).toBe(4);
});

// The row is saved directly, past `savePlugin`, as a sync would leave it. Fetching the plugins is
// what moves the key.
it("moves a key that a synced row brings into the secure store", async () => {
  const voiceList = [{ name: "a", config: { apiKey: "older" } }];
  const row = testPlugin({ key: "other", type: "voice", config: { apiKey: "brought" }, voiceList });
  await DatabaseService.saveRecord(row, "plugins");
  await usePluginStore.getState().fetchPlugins();
  // Both keys must leave the table, including the one inside the voice list.
  expect(JSON.stringify(await DatabaseService.getRecord("other", "plugins"))).not.toMatch(/brought|older/);
  // The row's own key is kept, not the older one of its voice.
  expect(await withSecrets("other", {})).toEqual({ apiKey: "brought" });
});
