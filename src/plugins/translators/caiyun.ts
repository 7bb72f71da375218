// Caiyun's translator.

import { textAt } from "@/kit/util/dig";
import { randomUuid } from "@/kit/util/signing";
import { endpointOf } from "../serviceAddresses";
import { NO_KEY } from "../serviceHttp";
import { type Translator, translationAt } from "./translator";

export const caiyun: Translator = async ({ text, from, to, config, send }) => {
  const [source, target] = [from || "auto", to || "zh"];
  if (!config.token) throw new Error(NO_KEY);
  // Equal languages need no request. The key is checked first, so a missing one shows even then.
  if (source === target) return text;
  const { data } = await send({
    url: endpointOf("caiyun", config.endpoint),
    headers: { "X-Authorization": `token ${config.token}` },
    body: {
      source: text,
      trans_type: `${source}2${target}`,
      request_id: randomUuid(),
      detect: source === "auto",
      media: "text",
    },
  });
  // The translation is either a plain string or the first item of a list. Only the second read
  // throws when it finds nothing.
  return textAt(data, "target") || translationAt(data, "target", 0);
};
