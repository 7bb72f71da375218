// The services that the user can add, in the order in which they are offered.

import type { PluginConfig, PluginRecord, PluginVoice } from "@/kit/records/records";
import { serviceAddresses as at } from "./serviceAddresses";
import languages from "./translators/languageLists.json";

/** One text where the English and the Chinese one are the same. */
type Wording = string | readonly [en: string, zhCN: string];

/**
 * What one service declares about itself. definitionsOf fills in the fields that a row leaves out
 * and splits the wordings by language.
 */
interface Row {
  displayName: string;
  name: Wording;
  feature: Wording;
  /**
   * The form's fields, in their order. A field for a key or an address takes one of the names in `secretFields.ts`. A
   * default with "[" is only a placeholder.
   */
  defaultConfig: Readonly<Record<string, string>>;
  /**
   * Replaces the general icon of the service's kind.
   */
  icon?: string;
  /** The source code that asks the service to find the language itself. */
  autoValue?: string;
  /**
   * The languages on offer. Optional only because voices have none; the check at the end of
   * translatorRows demands it of each translator.
   */
  langList?: Readonly<Record<string, string>>;
  /** The slowest and the fastest speech that the service takes orders for; 1 is normal. */
  speeds?: readonly [least: number, most: number];
}

const selfHosted: Wording = [
  "Requires self-deployment and configuration，only recommemded for professional user",
  "需要自行部署和配置，不建议非专业用户使用",
];
/**
 * The English text is the same for all of these services and names none, so only the Chinese one
 * is passed in.
 */
const official = (chinese: string): Wording => ["Use official API Key and API interface", chinese];
/**
 * Puts the name into both languages: officialOf("OpenAI") begins with "Use OpenAI official API" in
 * English and "使用 OpenAI" in Chinese.
 */
const officialOf = (maker: string): Wording => [
  `Use ${maker} official API and API Key`,
  `使用 ${maker} 的官方接口和 API Key`,
];
/**
 * The placeholders from here on are shared, so that the same field reads alike in every form that
 * uses it.
 */
const apiKey = "[Your API Key]";
const appId = "[Your App ID]";
const accessKeys = { accessKeyId: "[Your Access Key ID]", secretAccessKey: "[Your Secret Access Key]" };
/**
 * The spread comes first, which puts the region third in the form. The three names are the ones
 * that awsRequest reads from the config, so a new name here needs the same change there.
 */
const awsKeys = { ...accessKeys, region: "[Your Region Code]" };
const youdaoKeys = { appKey: "[Your App Key]", appSecret: "[Your App Secret]" };

/**
 * satisfies checks each row and still keeps the exact keys, from which TranslatorKey is made. A
 * record carries its service's key, so renaming one here would leave records made earlier without
 * a definition. Rows with a single text show it in both languages. Only rows whose service is told
 * "auto" set autoValue; the others get the default of definitionsOf.
 */
const translatorRows = {
  "libre-translate-plugin": {
    displayName: "LibreTranslate",
    name: "LibreTranslate",
    feature: selfHosted,
    defaultConfig: { url: at.libre, apiKey: "[Your API Key，if required]" },
    autoValue: "auto",
    langList: languages.libre,
  },
  "ollama-translate-plugin": {
    displayName: "Ollama",
    name: ["Ollama Translate", "Ollama 翻译"],
    feature: selfHosted,
    defaultConfig: { url: at.ollama, model: "[model name, e.g. llama3]" },
    langList: languages.ollama,
  },
  "deepl-translate-plugin": {
    displayName: "Deepl",
    icon: "deepl",
    name: ["Deepl (API Key)", "Deepl 翻译 (API Key)"],
    feature: official("使用 Deepl 的官方接口和API Key"),
    defaultConfig: { keyType: "[free|pro]", apiKey },
    langList: languages.deepl,
  },
  "azure-translate-plugin": {
    displayName: "Azure Translator",
    name: ["Azure Translate (API Key)", "Azure 翻译 (API Key)"],
    feature: official("使用 Azure 的官方接口和API Key"),
    defaultConfig: { apiKey, location: "[Your Resource Location, e.g. global, eastus]", endpoint: at.azure },
    langList: languages.azure,
  },
  "amazon-translate-plugin": {
    displayName: "Amazon Translate",
    name: ["AWS Translate (API Key)", "Amazon 翻译 (API Key)"],
    feature: official("使用 AWS 的官方接口和API Key"),
    defaultConfig: awsKeys,
    langList: languages.amazon,
  },
  "volcengine-translate-plugin": {
    displayName: "火山翻译",
    name: "火山翻译 (API Key)",
    feature: "使用火山引擎机器翻译官方接口，需要Access Key ID和Secret Access Key",
    defaultConfig: { ...accessKeys, region: "cn-north-1", host: at.volcengine },
    langList: languages.volcengine,
  },
  "caiyun-translate-plugin": {
    displayName: "彩云翻译",
    name: "彩云翻译 (API Key)",
    feature: "使用彩云科技的官方接口和Token",
    defaultConfig: { token: "[Your Caiyun Token]", endpoint: at.caiyun },
    langList: languages.caiyun,
  },
  "google-translate-plugin": {
    displayName: "Google Translate",
    icon: "google",
    name: ["Google Translate (API Key)", "谷歌翻译 (API Key)"],
    feature: official("使用谷歌云翻译接口和API Key"),
    defaultConfig: { apiKey: "[Your Google Cloud API Key]", endpoint: at.google },
    langList: languages.google,
  },
  "niutrans-translate-plugin": {
    displayName: "小牛翻译",
    name: "小牛翻译 (API Key)",
    feature: "使用小牛翻译的官方接口，需要API Key和App ID",
    defaultConfig: { apiKey, appId },
    langList: languages.niutrans,
  },
  "tencent-translate-plugin": {
    displayName: "腾讯翻译",
    name: "腾讯翻译 (API Key)",
    feature: "使用腾讯云机器翻译接口，需要Secret ID和Secret Key",
    defaultConfig: { secretId: "[Your Secret ID]", secretKey: "[Your Secret Key]", region: "ap-beijing" },
    langList: languages.tencent,
  },
  "youdao-general-translate-plugin": {
    displayName: "有道翻译 (通用版)",
    name: "有道翻译 (通用版 - API Key)",
    feature: "使用有道智云通用翻译接口，需要App Key和Secret",
    defaultConfig: { ...youdaoKeys, endpoint: at.youdao },
    autoValue: "auto",
    langList: languages.youdaoGeneral,
  },
  "youdao-llm-translate-plugin": {
    displayName: "有道翻译 (大模型版)",
    name: "有道翻译 (大模型版 - API Key)",
    feature: "使用有道智云大模型翻译接口，需要App Key和Secret",
    defaultConfig: { ...youdaoKeys, endpoint: at.youdaoLlm },
    langList: languages.youdaoLlm,
  },
  "aliyun-translate-plugin": {
    displayName: "阿里云翻译",
    name: "阿里云翻译 (API Key)",
    feature: "使用阿里云机器翻译接口，需要Access Key ID和Secret",
    defaultConfig: {
      accessKeyId: accessKeys.accessKeyId,
      accessKeySecret: "[Your Access Key Secret]",
      endpoint: at.aliyun,
      regionId: "cn-hangzhou",
      formatType: "text",
    },
    langList: languages.aliyun,
  },
  "baidu-general-translate-plugin": {
    displayName: "百度翻译 (通用版)",
    icon: "baidu",
    name: "百度翻译 (通用版 - API Key)",
    feature: "使用百度通用翻译接口，需要App ID和Secret Key",
    defaultConfig: { appId, secretKey: "[Your Secret Key]" },
    autoValue: "auto",
    langList: languages.baidu,
  },
  "baidu-llm-translate-plugin": {
    displayName: "百度翻译 (大模型版)",
    icon: "baidu",
    name: "百度翻译 (大模型版 - API Key)",
    feature: "使用百度AI文本翻译大模型接口，需要App ID和API Key",
    defaultConfig: { appId, apiKey },
    langList: languages.baidu,
  },
} satisfies Record<string, Row & Required<Pick<Row, "langList">>>;

/**
 * Each row has to give its speeds although Row leaves them optional: nearestSpeed takes them from
 * the exact type of this table, and a row without them would no longer compile. A range of [1, 1]
 * means that the service is only ever asked for normal speed. Normal speed lies within every range
 * here.
 */
const voiceRows = {
  "azure-tts-voice-plugin": {
    displayName: "Azure TTS",
    name: "Azure TTS (API Key)",
    feature: official("使用 Azure 的官方接口和API Key"),
    defaultConfig: { region: "[Your Account Region, e.g. eastus]", apiKey },
    speeds: [0.5, 2],
  },
  "amazon-polly-voice-plugin": {
    displayName: "Amazon Polly",
    name: "Amazon Polly (API Key)",
    feature: official("使用 Amazon 的官方接口和API Key"),
    defaultConfig: awsKeys,
    speeds: [0.2, 2],
  },
  "minimax-tts-voice-plugin": {
    displayName: "MiniMax TTS",
    name: "MiniMax TTS (API Key)",
    feature: officialOf("MiniMax"),
    defaultConfig: { apiKey: "", model: "speech-02-hd", baseUrl: at.minimax },
    speeds: [0.5, 2],
  },
  "openai-tts-voice-plugin": {
    displayName: "OpenAI TTS",
    name: "OpenAI TTS (API Key)",
    feature: officialOf("OpenAI"),
    defaultConfig: { apiKey: "", baseUrl: at.openai, model: "gpt-4o-mini-tts" },
    speeds: [0.25, 4],
  },
  "qwen-tts-voice-plugin": {
    displayName: "千问 TTS",
    name: "千问 TTS (API Key)",
    feature: "使用阿里云百炼平台 TTS 接口",
    defaultConfig: { apiKey: "", model: "qwen3-tts-flash", baseUrl: at.qwen },
    speeds: [0.25, 2],
  },
  "zhipu-tts-voice-plugin": {
    displayName: "智谱 TTS",
    name: "智谱 TTS (API Key)",
    feature: "使用智谱 AI 的官方接口和 API Key",
    defaultConfig: { apiKey: "" },
    speeds: [0.5, 2],
  },
  "elevenlabs-tts-voice-plugin": {
    displayName: "ElevenLabs TTS",
    name: "ElevenLabs TTS (API Key)",
    feature: officialOf("ElevenLabs"),
    defaultConfig: { apiKey: "", modelId: "eleven_multilingual_v2" },
    speeds: [0.7, 1.2],
  },
  "grok-tts-voice-plugin": {
    displayName: "grok TTS",
    name: "Grok TTS (API Key)",
    feature: ["Use xAI's Grok TTS API", "使用 xAI 的 Grok TTS 接口"],
    defaultConfig: { apiKey: "" },
    speeds: [1, 1],
  },
  "mimo-tts-voice-plugin": {
    displayName: "MiMo TTS",
    name: "MiMo TTS (API Key)",
    feature: ["Use Xiaomi MiMo TTS API", "使用小米 MiMo TTS 接口"],
    defaultConfig: { apiKey: "" },
    speeds: [1, 1],
  },
  "volcengine-tts-voice-plugin": {
    displayName: "豆包 TTS",
    name: "豆包(火山引擎) TTS (API Key)",
    feature: "使用豆包 TTS 接口",
    defaultConfig: { apiKey: "", resourceId: "seed-tts-2.0" },
    speeds: [0.5, 2],
  },
} satisfies Record<string, Row>;

/**
 * Both key types follow from the tables, so a new row extends them by itself.
 */
export type TranslatorKey = keyof typeof translatorRows;
export type VoiceKey = keyof typeof voiceRows;

/**
 * hasOwn looks only at the table's own rows, so a name that every object inherits, such as
 * "toString", does not pass. After the check the string can be used as a key without a cast.
 */
export const isTranslatorKey = (key: string): key is TranslatorKey => Object.hasOwn(translatorRows, key);
export const isVoiceKey = (key: string): key is VoiceKey => Object.hasOwn(voiceRows, key);

/** The speed nearest to the wanted one that the service can speak in. The player makes up for the difference. */
export function nearestSpeed(key: VoiceKey, wanted: number): number {
  const [least, most] = voiceRows[key].speeds;
  // Raises to the least first, then lowers to the most. ElevenLabs takes 0.7 to 1.2: a wanted 2
  // passes the first step and comes out as 1.2, a wanted 0.5 becomes 0.7, and 1 stays 1.
  return Math.min(Math.max(wanted, least), most);
}

/**
 * Makes full definitions from one table, in the order of its rows. The parameter's wider type lets
 * both tables in, whether or not their rows have speeds or languages.
 */
function definitionsOf(type: "translation" | "voice", icon: string, rows: Record<string, Row>) {
  // A single text serves for both languages; a pair is split into English first, Chinese second.
  const both = (text: Wording) =>
    typeof text === "string" ? { en: text, zhCN: text } : { en: text[0], zhCN: text[1] };
  // The order of the fields matters. The defaults stand before the row, so the row's own values
  // win: DeepL's icon becomes "deepl", while LibreTranslate keeps "translation". The name and the
  // feature stand after it, because the row still holds them as raw wordings and would otherwise
  // put those back.
  return Object.entries(rows).map(([key, row]) => ({
    key,
    type,
    icon,
    version: "1.0.0",
    autoValue: "",
    langList: {},
    ...row,
    name: both(row.name),
    feature: both(row.feature),
  }));
}

/**
 * Built once, when the module loads. Translators come before voices, and every lookup below hands
 * out these same objects.
 */
const catalogue = [
  ...definitionsOf("translation", "translation", translatorRows),
  ...definitionsOf("voice", "speaker", voiceRows),
];

/**
 * Taken from what definitionsOf returns, so a field added there shows up here without further
 * work.
 */
export type BuiltinPluginDefinition = (typeof catalogue)[number];

/**
 * Gives the same array each time, not a copy, which is why it is typed as read-only.
 */
export const getBuiltinPluginCatalog = (): readonly BuiltinPluginDefinition[] => catalogue;

/**
 * Searches translators and voices alike, so no key may occur in both tables. An unknown key gives
 * undefined, which the caller has to handle.
 */
export const getBuiltinPluginDefinition = (key: string) => catalogue.find((other) => other.key === key);

/** Also for a translation service, which has no voices. */
export function createBuiltinVoicePluginRecord(
  { key, type, displayName, icon, version, autoValue, langList }: BuiltinPluginDefinition,
  config: PluginConfig,
  voiceList: readonly PluginVoice[],
): PluginRecord {
  // Takes over only the fields that a record needs. The wordings, the form's defaults and the
  // speeds stay behind in the catalogue and are found again through the key, so changing them
  // there needs no change to records that already exist. The config is the user's own, not the
  // defaults.
  return {
    key,
    type,
    displayName,
    icon,
    version,
    config,
    autoValue,
    langList,
    voiceList,
    scriptSHA256: "",
    script: "",
  };
}
