/*
 * Sends one text to Google and returns its translation as plain text, asking nothing when there is
 * nothing to translate.
 */
import { decodeHTML } from "entities/decode";
import { endpointOf } from "../serviceAddresses";
import { NO_KEY } from "../serviceHttp";
import { type Translator, translationAt } from "./translator";

export const google: Translator = async ({ text, from, to, config, send }) => {
  const target = to || "zh-CN";
  if (!config.apiKey) throw new Error(NO_KEY);
  // Stands after the key check, so a missing key is reported even for empty text.
  if (!text || from === target) return text;
  const { data } = await send({
    url: endpointOf("google", config.endpoint),
    query: { key: config.apiKey },
    body: { q: text, target, format: "text", source: from || undefined },
  });
  // Turns entities into characters, such as "&amp;" into "&".
  return decodeHTML(translationAt(data, "data", "translations", 0, "translatedText"));
};
