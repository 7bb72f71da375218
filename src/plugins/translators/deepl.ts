// DeepL, whose free keys have a host of their own.

import { type Translator, translationAt } from "./translator";

export const deepl: Translator = async ({ text, from, to, config, send }) => {
  const { keyType, apiKey = "" } = config;
  // The end of a key tells its host, whatever the form says.
  const isFree = keyType === "free" || apiKey.endsWith(":fx");
  const { data } = await send({
    url: `https://${isFree ? "api-free" : "api"}.deepl.com/v2/translate`,
    headers: { Authorization: `DeepL-Auth-Key ${apiKey}` },
    body: { text: [text], source_lang: from || undefined, target_lang: to },
  });
  return translationAt(data, "translations", 0, "text");
};
