/*
 * Sends one fixed text through the built-in translators to a local server that plays the outside
 * hosts. The table of services says where each request has to arrive, how its key or signature is
 * checked, what it must carry and what comes back. The server keeps the latest request, which
 * tests inspect once their translation has settled. Some tests swap the reply, make the server
 * hang or fix the clock, and a hook undoes this after each one.
 */
import { createHmac } from "node:crypto";
import { afterAll, afterEach, expect, it, vi } from "vitest";
import type { PluginConfig } from "@/kit/records/records";
import { secretFields } from "@/kit/settings/secretFields";
import { type Call, digest, isSigned, startOutsideHosts } from "../../../test/servers/outsideHosts";
import { storeSettings } from "../../../test/settings";
import { getBuiltinPluginDefinition, type TranslatorKey } from "../catalogue";
import { getBuiltinTranslation } from "../registry";
import { getPluginDefaultTargetCode } from "./languageCodes";

/**
 * Holds a space, characters beyond ASCII and the signs !'()*, which encodeURIComponent leaves
 * alone, so a signature made with careless encoding does not match.
 */
const text = "Hello, 世界! (it's *fine*)";
const done = "Hallo & Welt";
const KEY = "testsecret";
const json = (call: Call) => JSON.parse(call.text);
const form = (call: Call) => Object.fromEntries(new URLSearchParams(call.text));
const youdaoSign = (call: Call) => {
  const { salt, curtime, sign } = form(call);
  // The text has 24 characters, and the hash takes its first ten, then the number 24, then its
  // last ten, which begin with the apostrophe.
  return sign === digest("sha256", `testidHello, 世界!24's *fine*)${salt}${curtime}${KEY}`);
};
/**
 * Server-sent events, each closed by a blank line. The translator has to join the pieces to arrive
 * at the whole translation.
 */
const events = (...pieces: string[]) =>
  pieces.map((transIncre) => `data: ${JSON.stringify({ code: "0", data: { transIncre } })}\r\n\r\n`).join("");

interface Service {
  at: string;
  /** Whether the request comes from the owner of `KEY`. */
  admits: (call: Call) => boolean;
  /** What it reads of the request, and has to find there. */
  reads: (call: Call) => unknown;
  /**
   * Compared by toMatchObject: fields of an object that are not named here go unchecked, but a
   * list has to match in length.
   */
  finds: unknown;
  /**
   * A string where the service replies with a stream of events, otherwise an object.
   */
  answer: string | object;
}

/**
 * The key type makes a service without a row here a compile error.
 */
const services: Record<TranslatorKey, Service> = {
  "libre-translate-plugin": {
    at: "127.0.0.1:5000/translate",
    admits: (call) => json(call).api_key === KEY,
    reads: json,
    finds: { q: text, source: "auto", target: "de" },
    answer: { translatedText: done },
  },
  "ollama-translate-plugin": {
    at: "127.0.0.1:11434/api/generate",
    // There is no key to check, which is why the test of wrong keys leaves this service out.
    admits: () => true,
    reads: json,
    finds: {
      model: "llama3",
      stream: false,
      prompt: expect.stringContaining(`${text} \ntranslate the above sentence to de,`),
    },
    answer: { response: done },
  },
  "google-translate-plugin": {
    at: "translation.googleapis.com/language/translate/v2",
    admits: ({ query }) => query.key === KEY,
    reads: json,
    finds: { q: text, target: "de", format: "text" },
    answer: { data: { translations: [{ translatedText: "Hallo &amp; W&#101;lt" }] } },
  },
  "deepl-translate-plugin": {
    at: "api.deepl.com/v2/translate",
    // It refuses an empty source language.
    admits: (call) =>
      call.headers.authorization === `DeepL-Auth-Key ${KEY}` && json(call).source_lang === undefined,
    reads: json,
    finds: { text: [text], target_lang: "de" },
    answer: { translations: [{ text: done }] },
  },
  "azure-translate-plugin": {
    at: "api.cognitive.microsofttranslator.com/translate",
    admits: ({ headers }) => headers["ocp-apim-subscription-key"] === KEY,
    // The query becomes a list of pairs so that an additional one, such as an empty source
    // language, fails by the list's length.
    reads: (call) => [Object.entries(call.query), json(call)],
    finds: [
      [
        ["api-version", "3.0"],
        ["to", "de"],
      ],
      [{ text }],
    ],
    answer: [{ translations: [{ text: done }] }],
  },
  "caiyun-translate-plugin": {
    at: "api.interpreter.caiyunai.com/v1/translator",
    admits: ({ headers }) => headers["x-authorization"] === `token ${KEY}`,
    reads: json,
    finds: {
      source: text,
      trans_type: "auto2de",
      detect: true,
      request_id: expect.stringMatching(/^[\da-f-]{36}$/),
    },
    answer: { target: [done] },
  },
  "baidu-llm-translate-plugin": {
    at: "fanyi-api.baidu.com/ait/api/aiTextTranslate",
    admits: ({ headers }) => headers.authorization === `Bearer ${KEY}`,
    reads: json,
    finds: { appid: "testid", from: "auto", to: "de", q: text },
    answer: { trans_result: [{ dst: done }] },
  },
  "baidu-general-translate-plugin": {
    at: "fanyi-api.baidu.com/api/trans/vip/translate",
    // Computed from the decoded query, so it matches only if the plain text was signed.
    admits: ({ query }) => query.sign === digest("md5", `${query.appid}${query.q}${query.salt}${KEY}`),
    reads: ({ query }) => query,
    finds: { q: text, from: "auto", to: "de" },
    answer: { trans_result: [{ dst: done }] },
  },
  "amazon-translate-plugin": {
    at: "translate.us-east-1.amazonaws.com/",
    // The secret is given with the prefix it has as the first signing key: "AWS4" here and "TC3"
    // for Tencent, while Volcengine uses it bare.
    admits: (call) => isSigned(call, `AWS4${KEY}`, "x-amz-date"),
    reads: json,
    finds: { Text: text, SourceLanguageCode: "auto", TargetLanguageCode: "de" },
    answer: { TranslatedText: done },
  },
  "volcengine-translate-plugin": {
    at: "translate.volcengineapi.com/",
    admits: (call) => isSigned(call, KEY, "x-date"),
    reads: json,
    finds: { TargetLanguage: "de", TextList: [text] },
    answer: { TranslationList: [{ Translation: done }] },
  },
  "tencent-translate-plugin": {
    at: "tmt.tencentcloudapi.com/",
    admits: (call) => isSigned(call, `TC3${KEY}`, "x-tc-timestamp"),
    // The action and region travel as headers, so these are merged with the body for one
    // comparison.
    reads: (call) => ({ ...json(call), ...call.headers }),
    finds: { SourceText: text, Target: "de", "x-tc-action": "TextTranslate", "x-tc-region": "ap-beijing" },
    answer: { Response: { TargetText: done } },
  },
  "niutrans-translate-plugin": {
    at: "api.niutrans.com/v2/text/translate",
    // Spells out the signed string: names in alphabetical order, values unencoded, and the key
    // among them although the form does not carry it.
    admits: (call) =>
      form(call).authStr ===
      digest(
        "md5",
        `apikey=${KEY}&appId=testid&from=auto&srcText=${text}&timestamp=${form(call).timestamp}&to=de`,
      ),
    reads: form,
    finds: { srcText: text },
    answer: { errorCode: "0", tgtText: done },
  },
  "youdao-general-translate-plugin": {
    at: "openapi.youdao.com/api",
    admits: youdaoSign,
    reads: form,
    finds: { q: text, to: "de", signType: "v3" },
    answer: { errorCode: "0", translation: [done] },
  },
  "youdao-llm-translate-plugin": {
    at: "openapi.youdao.com/proxy/http/llm-trans",
    admits: youdaoSign,
    reads: form,
    finds: { i: text, streamType: "full", handleOption: "0" },
    answer: events("Hallo & ", "Welt"),
  },
  "aliyun-translate-plugin": {
    at: "mt.cn-hangzhou.aliyuncs.com/",
    // Works out the signature anew from the received form. The signature is taken out first, as it
    // cannot cover itself.
    admits(call) {
      const { Signature, ...fields } = form(call);
      // Escapes everything but letters, digits and _ . ~ - by its UTF-8 bytes, so "世" becomes
      // "%E4%B8%96".
      const encode = (plain: string) =>
        plain.replace(/[^\w.~-]/gu, (sign) =>
          Buffer.from(sign).toString("hex").toUpperCase().replace(/../g, "%$&"),
        );
      // Sorting compares each pair as "name,value". The comma sorts before letters, so Format
      // still precedes FormatType.
      const query = Object.entries(fields)
        .sort()
        .map((pair) => pair.map(encode).join("="));
      return (
        Signature ===
        createHmac("sha1", `${KEY}&`)
          .update(`POST&%2F&${encode(query.join("&"))}`)
          .digest("base64")
      );
    },
    reads: form,
    finds: { SourceText: text, TargetLanguage: "de", Action: "TranslateGeneral" },
    answer: { Code: "200", Data: { Translated: done } },
  },
};
const keys = Object.keys(services) as TranslatorKey[];

/**
 * The latest request to reach the server, admitted or not. It is not reset between tests.
 */
let last: Call;
let instead: object | undefined;
/**
 * Started before the tests are defined. An unknown address is answered like a wrong key, and the
 * message repeats the wrong secret so that a test can see it hidden.
 */
const server = await startOutsideHosts((call) => {
  last = call;
  const service = Object.values(services).find(({ at }) => at === call.at);
  if (!service?.admits(call))
    return { status: 403, body: { error: { message: "The key wrong-secret is unknown" } } };
  // A swapped reply is given only to a request that was admitted, so those tests still need a
  // right key.
  return { body: instead ?? service.answer };
});
afterAll(() => server.stop());
// Keeps a fixed clock, a swapped reply or a hanging server from reaching the next test.
afterEach(() => {
  vi.useRealTimers();
  instead = undefined;
  server.fault = () => undefined;
});

/**
 * Fills the id and secret fields of different services alike, so a test need not know which ones
 * its service reads. The extra settings are spread last and therefore win. The source language is
 * empty, which asks the service to detect it, and a key the registry does not know rejects.
 */
function translate(key: string, secret = KEY, to = "de", more: PluginConfig = {}): Promise<string> {
  const ids = ["accessKeyId", "secretId", "appKey", "appId"].map((field) => [field, "testid"]);
  const secrets = secretFields.plugins.map((field) => [field, secret]);
  const config = { ...Object.fromEntries([...ids, ...secrets]), ...more };
  return getBuiltinTranslation(key)?.translate(text, "", to, server.client, config) ?? Promise.reject();
}

it.each(keys)("%s translates", async (key) => {
  expect(await translate(key)).toBe(done);
  expect(services[key].reads(last)).toMatchObject(Object(services[key].finds));
});

// The server's message contains the secret that was sent, and the error must show it as "***".
it.each(keys.filter((key) => !key.startsWith("ollama")))(
  "%s tells of a wrong key without naming it",
  async (key) => {
    await expect(translate(key, "wrong-secret")).rejects.toMatchObject({
      status: 403,
      message: "403: The key *** is unknown",
    });
  },
);

// The right key is used and the reply arrives with a good status, so only its body tells of the
// failure. The expected status is then the service's own code as text. The last row has no code at
// all, so it gets the number 200 that translationAt gives to a reply without a translation.
it.each([
  ["tencent", { Response: { Error: { Code: "LimitExceeded", Message: "used up" } } }, "LimitExceeded"],
  [
    "volcengine",
    {
      ResponseMetadata: { Error: { Code: "Quota", Message: "used up" } },
      TranslationList: [{ Translation: "" }],
    },
    "Quota",
  ],
  ["baidu-general", { error_code: "54004", error_msg: "used up" }, "54004"],
  ["youdao-general", { errorCode: "401" }, "401"],
  ["youdao-llm", { code: "411", message: "used up" }, "411"],
  ["aliyun", { Code: "Throttling", Message: "used up" }, "Throttling"],
  ["deepl", {}, 200],
])("%s tells of a failure inside a good reply", async (name, reply, status) => {
  instead = reply;
  // The rejection becomes a value to inspect. Had the call succeeded, this would be a string and
  // the next check would fail.
  const failure = await translate(`${name}-translate-plugin`).catch((error: unknown) => error);
  expect(failure).toBeInstanceOf(Error);
  expect(Reflect.get(Object(failure), "status")).toBe(status);
});

// Covers addresses as people type them: without a scheme, with a slash at the end, or with the
// path of another interface, which is cut off. The DeepL rows show that the ending ":fx" outweighs
// the chosen key type.
it.each([
  ["libre", { url: "nas:5000" }, "nas:5000/translate"],
  ["ollama", { url: "192.168.1.5:11434/" }, "192.168.1.5:11434/api/generate"],
  ["ollama", { url: "http://localhost:11434/v1" }, "localhost:11434/api/generate"],
  [
    "azure",
    { endpoint: "https://mine.cognitiveservices.azure.com/" },
    "mine.cognitiveservices.azure.com/translator/text/v3.0/translate",
  ],
  ["google", { endpoint: "translation.googleapis.com" }, "translation.googleapis.com/language/translate/v2"],
  ["caiyun", { endpoint: "https://proxy.example/mine" }, "proxy.example/mine"],
  ["volcengine", { host: "https://translate.volcengineapi.com/" }, "translate.volcengineapi.com/"],
  ["deepl", { keyType: "pro", apiKey: "free-key:fx" }, "api-free.deepl.com/v2/translate"],
  ["deepl", { keyType: "pro", apiKey: "paid-key" }, "api.deepl.com/v2/translate"],
])("%s with %j is asked at %s", async (name, typed, at) => {
  // Some of these addresses have no row in the table and are refused. That is ignored, since only
  // the address that was asked matters.
  await translate(`${name}-translate-plugin`, KEY, "de", typed).catch(() => "");
  expect(last.at).toBe(at);
});

it("gives up on a server that never answers", async () => {
  server.fault = () => "hang";
  await expect(server.client({ url: "https://api.deepl.com/", timeout: 50 })).rejects.toThrow(
    "did not answer in time",
  );
});

// The signatures hold for exactly this text, id, secret and moment; changing one of them means
// working out new values. The session token changes the signature because its header is signed
// too.
it.each([
  ["amazon", "de", {}, "c5f4354d075eed047479717596c4aa8d2fd51bef370b3d543c7f46b10324b3c6"],
  ["tencent", "zh", {}, "c9bd9898751b5374e3b2e4abfe16421e6950f525d5977addf4a676ff09ce4485"],
  ["volcengine", "zh", {}, "f8839f3fb1ed8a31e29f5f03c2de5d9849b77720a6171f819a798be51cd91732"],
  [
    "volcengine",
    "zh",
    { sessionToken: "testtoken" },
    "b59c776555779160cb1dbe70fab8544d6e191933445708fa2fe3559a78fd1af1",
  ],
])("%s signs as the vendor's own library does", async (name, to, more, signature) => {
  // Only Date is faked, so real timers still drive the request. The 999 milliseconds reveal
  // rounding: the signed second has to be 1735787045, not the next one.
  vi.useFakeTimers({ toFake: ["Date"], now: 1_735_787_045_999 });
  await translate(`${name}-translate-plugin`, KEY, to, more);
  expect(last.headers.authorization).toContain(`Signature=${signature}`);
});

// The expected codes are in each service's own spelling. The rows for nl and slSI end in the
// fallback to English.
it.each([
  ["zhTW", "azure", "zh-Hant"],
  ["zhCN", "deepl", "ZH"],
  ["ms", "google", "ms"],
  ["de", "deepl", "DE"],
  ["nl", "tencent", "en"],
  ["slSI", "ollama", "English"],
])("translates for a reader of %s with %s into %s", (lang, name, code) => {
  // Stored first, because the interface's language is looked up when the default is asked for.
  storeSettings({ lang });
  expect(getPluginDefaultTargetCode(getBuiltinPluginDefinition(`${name}-translate-plugin`)?.langList)).toBe(
    code,
  );
});
