// LibreTranslate, on a server of the user's.

import { urlBelow } from "@/kit/util/serverAddress";
import { serviceAddresses } from "../serviceAddresses";
import { type Translator, translationAt } from "./translator";

/**
 * The key is optional here: an empty one becomes undefined and so stays out of the JSON. The
 * target has no fallback, unlike the source.
 */
export const libre: Translator = async ({ text, from, to, config, send }) => {
  const url = urlBelow(config.url || serviceAddresses.libre, "/translate");
  const body = { q: text, source: from || "auto", target: to, api_key: config.apiKey || undefined };
  const { data } = await send({ url, body });
  return translationAt(data, "translatedText");
};
