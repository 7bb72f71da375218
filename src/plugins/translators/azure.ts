// Azure Translator, version 3.

import { textAt } from "@/kit/util/dig";
import { serviceAddresses } from "../serviceAddresses";
import { FAILED, type Translator } from "./translator";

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
  return textAt(data, 0, "translations", 0, "text") || FAILED;
};
