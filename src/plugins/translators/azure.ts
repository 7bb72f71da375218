// Azure Translator, version 3.

import { serviceAddresses } from "../serviceAddresses";
import { type Translator, translationAt } from "./translator";

export const azure: Translator = async ({ text, from, to, config, send }) => {
  const { data } = await send({
    url: `${config.endpoint || serviceAddresses.azure}/translate`,
    query: { "api-version": "3.0", to, from: from || undefined },
    headers: {
      "Ocp-Apim-Subscription-Key": config.apiKey ?? "",
      "Ocp-Apim-Subscription-Region": config.location || undefined,
    },
    body: [{ text }],
  });
  return translationAt(data, 0, "translations", 0, "text");
};
