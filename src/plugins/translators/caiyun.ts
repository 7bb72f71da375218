// Caiyun's translator.

import { textAt } from "@/kit/util/dig";
import { randomUuid } from "@/kit/util/signing";
import { serviceAddresses } from "../serviceAddresses";
import { getPluginRequestError } from "../serviceHttp";
import { FAILED, type Translator } from "./translator";

export const caiyun: Translator = async ({ text, from, to, config, send }) => {
  const [source, target] = [from || "auto", to || "zh"];
  if (!config.token) return "Missing Caiyun token";
  if (source === target) return text;
  return send({
    url: config.endpoint || serviceAddresses.caiyun,
    headers: { "X-Authorization": `token ${config.token}` },
    body: {
      source: text,
      trans_type: `${source}2${target}`,
      request_id: randomUuid(),
      detect: source === "auto",
      media: "text",
    },
  }).then(
    ({ data }) => textAt(data, "target") || textAt(data, "target", 0) || textAt(data, "message") || FAILED,
    getPluginRequestError,
  );
};
