import { decodeHTML } from "entities/decode";
import { textAt } from "@/kit/util/dig";
import { serviceAddresses } from "../serviceAddresses";
import { getPluginRequestError } from "../serviceHttp";
import { FAILED, type Translator } from "./translator";

export const google: Translator = async ({ text, from, to, config, send }) => {
  const target = to || "zh-CN";
  if (!config.apiKey) return "Missing Google Cloud apiKey";
  if (!text || from === target) return text;
  return send({
    url: config.endpoint || serviceAddresses.google,
    query: { key: config.apiKey },
    body: { q: text, target, format: "text", source: from || undefined },
  }).then(
    ({ data }) => decodeHTML(textAt(data, "data", "translations", 0, "translatedText")) || FAILED,
    getPluginRequestError,
  );
};
