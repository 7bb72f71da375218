// DeepL, whose free keys have a host of their own.

import { type Translator, translationAt } from "./translator";

export const deepl: Translator = async ({ text, from, to, config, send }) => {
  const { data } = await send({
    url: `https://${config.keyType === "free" ? "api-free" : "api"}.deepl.com/v2/translate`,
    headers: { Authorization: `DeepL-Auth-Key ${config.apiKey ?? ""}` },
    body: { text: [text], source_lang: from, target_lang: to },
  });
  return translationAt(data, "translations", 0, "text");
};
