// Every translation service by its key. A new one is a module, a row here and one in the catalogue.

import type { TranslatorKey } from "../catalogue";
import { aliyun } from "./aliyun";
import { amazon } from "./amazon";
import { azure } from "./azure";
import { baiduGeneral, baiduLlm } from "./baidu";
import { caiyun } from "./caiyun";
import { deepl } from "./deepl";
import { google } from "./google";
import { libre } from "./libre";
import { niutrans } from "./niutrans";
import { ollama } from "./ollama";
import { tencent } from "./tencent";
import type { Translator } from "./translator";
import { volcengine } from "./volcengine";
import { youdaoGeneral, youdaoLlm } from "./youdao";

/**
 * The key type makes the compiler insist on a row for each key of the catalogue and refuse a row
 * for an unknown one. The values are the functions themselves, so looking one up sends nothing;
 * the caller passes in the text, languages, settings and `send`. Baidu and Youdao have two rows
 * each, whose functions are not interchangeable: Baidu's two, for instance, read different
 * settings.
 */
export const translators: Record<TranslatorKey, Translator> = {
  "libre-translate-plugin": libre,
  "ollama-translate-plugin": ollama,
  "deepl-translate-plugin": deepl,
  "azure-translate-plugin": azure,
  "amazon-translate-plugin": amazon,
  "volcengine-translate-plugin": volcengine,
  "caiyun-translate-plugin": caiyun,
  "google-translate-plugin": google,
  "niutrans-translate-plugin": niutrans,
  "tencent-translate-plugin": tencent,
  "youdao-general-translate-plugin": youdaoGeneral,
  "youdao-llm-translate-plugin": youdaoLlm,
  "aliyun-translate-plugin": aliyun,
  "baidu-general-translate-plugin": baiduGeneral,
  "baidu-llm-translate-plugin": baiduLlm,
};
