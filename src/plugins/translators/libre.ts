// LibreTranslate, on a server of the user's.

import { textAt } from "@/kit/util/dig";
import { serviceAddresses } from "../serviceAddresses";
import { FAILED, type Translator } from "./translator";

export const libre: Translator = async ({ text, from, to, config, send }) => {
  const { url = serviceAddresses.libre, apiKey = "" } = config;
  if (!url) return FAILED;
  const { status, data } = await send({ url, body: { q: text, source: from, target: to, api_key: apiKey } });
  return status === 200 ? textAt(data, "translatedText") : FAILED;
};
