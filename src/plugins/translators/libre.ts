// LibreTranslate, on a server of the user's.

import { serviceAddresses } from "../serviceAddresses";
import { type Translator, translationAt } from "./translator";

export const libre: Translator = async ({ text, from, to, config, send }) => {
  const { url = serviceAddresses.libre, apiKey = "" } = config;
  const { data } = await send({ url, body: { q: text, source: from, target: to, api_key: apiKey } });
  return translationAt(data, "translatedText");
};
