// Youdao's two services: the general one, and the large model, which answers with a stream of events.

import { dig, textAt } from "@/kit/util/dig";
import { parseJson } from "@/kit/util/json";
import { randomUuid, sha256Hex } from "@/kit/util/signing";
import { serviceAddresses } from "../serviceAddresses";
import { getPluginRequestError, type ServiceAnswer, ServiceRefusal } from "../serviceHttp";
import {
  codedFailure,
  FAILED,
  failureLine,
  formOf,
  optional,
  type Translation,
  type Translator,
} from "./translator";

const MISSING = "Missing Youdao appKey or appSecret";
const CHARSET = ";charset=UTF-8";

export const youdaoGeneral: Translator = async (asked) => {
  const { text, config, send } = asked;
  const signed = signedFields(asked);
  if (!signed) return MISSING;
  const fields = {
    q: text,
    ...languagesOf(asked),
    ...signed,
    ...optional(config, "ext", "voice", "strict", "vocabId", "domain", "rejectFallback"),
  };
  return send({ url: config.endpoint || serviceAddresses.youdao, ...formOf(fields, CHARSET) }).then(
    ({ data }) => codedFailure(data) || textAt(data, "translation", 0) || FAILED,
    getPluginRequestError,
  );
};

export const youdaoLlm: Translator = async (asked) => {
  const { text, config, send } = asked;
  const signed = signedFields(asked);
  if (!signed) return MISSING;
  const { body, headers } = formOf(
    {
      ...signed,
      i: text,
      ...languagesOf(asked),
      streamType: config.streamType || "full",
      handleOption: config.handleOption ?? "0",
      ...optional(config, "prompt", "vocabId", "enableInterTrans"),
    },
    CHARSET,
  );
  return send({
    url: config.endpoint || serviceAddresses.youdaoLlm,
    body,
    headers: { ...headers, Accept: "text/event-stream" },
  }).then(
    (answer) => outcomeOf(answer) || FAILED,
    (error) => (error instanceof ServiceRefusal && outcomeOf(error.answer)) || getPluginRequestError(error),
  );
};

const languagesOf = ({ from, to }: Translation) => ({ from: from || "auto", to: to || "zh-CHS" });

function signedFields({ text, config: { appKey, appSecret } }: Translation) {
  if (!appKey || !appSecret) return undefined;
  const [salt, curtime] = [randomUuid(), String(Math.floor(Date.now() / 1_000))];
  const input = text.length <= 20 ? text : `${text.slice(0, 10)}${text.length}${text.slice(-10)}`;
  return {
    appKey,
    salt,
    signType: "v3",
    curtime,
    sign: sha256Hex(appKey + input + salt + curtime + appSecret),
  };
}

/** The last whole translation, else its pieces, else the last failure. */
function outcomeOf({ text }: ServiceAnswer): string {
  let [whole, pieces, failure] = ["", "", ""];
  for (const event of payloadsOf(text.replaceAll("\r\n", "\n")).map(parseJson).filter(Boolean)) {
    if (dig(event, "successful") === false || dig(event, "code") !== "0") {
      failure = failureLine(textAt(event, "code") || "Error", textAt(event, "message"));
    } else {
      whole = textAt(event, "data", "transFull") || whole;
      pieces += textAt(event, "data", "transIncre");
    }
  }
  return whole || pieces || failure;
}

function payloadsOf(stream: string): string[] {
  if (!stream.includes("data:")) return stream.split("\n");
  return stream.split("\n\n").map((event) =>
    event
      .split("\n")
      .flatMap((line) => (line.startsWith("data:") ? [line.slice(5).trim()] : []))
      .join(""),
  );
}
