// Azure Translator, version 3.

import { urlBelow } from "@/kit/util/serverAddress";
import { serviceAddresses } from "../serviceAddresses";
import { type Translator, translationAt } from "./translator";

export const azure: Translator = async ({ text, from, to, config, send }) => {
  const endpoint = config.endpoint || serviceAddresses.azure;
  // A resource with an address of its own serves all of Azure's AI there.
  const home = endpoint.includes(".cognitiveservices.azure.com") ? "/translator/text/v3.0" : "";
  const { data } = await send({
    url: urlBelow(endpoint, "/translate", home),
    query: { "api-version": "3.0", to, from: from || undefined },
    headers: {
      "Ocp-Apim-Subscription-Key": config.apiKey ?? "",
      "Ocp-Apim-Subscription-Region": config.location || undefined,
    },
    body: [{ text }],
  });
  return translationAt(data, 0, "translations", 0, "text");
};
