// Youdao's two services: the general one, and the large model, which answers with a stream of events.

import { dig, textAt } from "@/kit/util/dig";
import { parseJson } from "@/kit/util/json";
import { randomUuid, sha256Hex } from "@/kit/util/signing";
import { endpointOf } from "../serviceAddresses";
import { NO_KEY, type ServiceAnswer, ServiceRefusal, throwRefusal } from "../serviceHttp";
import {
  formOf,
  optional,
  type Translation,
  type Translator,
  throwCodedRefusal,
  translationAt,
} from "./translator";

/**
 * Appended to the form's content type in both requests, so that non-ASCII text is declared as
 * UTF-8.
 */
const CHARSET = ";charset=UTF-8";

export const youdaoGeneral: Translator = async (asked) => {
  const { text, config, send } = asked;
  const fields = {
    q: text,
    ...languagesOf(asked),
    ...signedFields(asked),
    ...optional(config, "ext", "voice", "strict", "vocabId", "domain", "rejectFallback"),
  };
  const { data } = await send({
    url: endpointOf("youdao", config.endpoint),
    ...formOf(fields, CHARSET),
  });
  // Has to come before the translation is read, so that a refusal reaches the reader under its own
  // code.
  throwCodedRefusal(data);
  return translationAt(data, "translation", 0);
};

export const youdaoLlm: Translator = async (asked) => {
  const { text, config, send } = asked;
  const { body, headers } = formOf(
    {
      ...signedFields(asked),
      i: text,
      ...languagesOf(asked),
      streamType: config.streamType || "full",
      handleOption: config.handleOption ?? "0",
      ...optional(config, "prompt", "vocabId", "enableInterTrans"),
    },
    CHARSET,
  );
  const answer = await send({
    url: endpointOf("youdaoLlm", config.endpoint),
    body,
    headers: { ...headers, Accept: "text/event-stream" },
  }).catch((error) => {
    // Show what was translated before the error.
    if (error instanceof ServiceRefusal && outcomeOf(error.answer).text) return error.answer;
    // Other failures go on unchanged, as does a refusal whose answer holds no translated text.
    throw error;
  });
  const { text: translation, refusal } = outcomeOf(answer);
  // Text outranks a refusal: a stream that breaks off midway still gives what came before the
  // break.
  if (!translation && refusal) throwRefusal(...refusal);
  return translationAt(translation);
};

const languagesOf = ({ from, to }: Translation) => ({ from: from || "auto", to: to || "zh-CHS" });

/**
 * Signs a digest of the text: up to 20 UTF-16 units go in whole, longer text as its first ten, its
 * length and its last ten. The 25 letters from a to y become "abcdefghij25pqrstuvwxy". The salt
 * and time that are hashed must be the very ones sent beside the hash.
 */
function signedFields({ text, config: { appKey, appSecret } }: Translation) {
  if (!appKey || !appSecret) throw new Error(NO_KEY);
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

/** The last whole translation or else its pieces, and the last refusal by its code and message. */
function outcomeOf({ text }: ServiceAnswer) {
  let [whole, pieces] = ["", ""];
  let refusal: [code: string, message: string] | undefined;
  // Line ends are made uniform first, since events are split at "\n\n". Payloads that parse to
  // nothing drop out.
  for (const event of payloadsOf(text.replaceAll("\r\n", "\n")).map(parseJson).filter(Boolean)) {
    // The code has to be the string "0"; an event without one counts as a refusal too.
    if (dig(event, "successful") === false || dig(event, "code") !== "0") {
      refusal = [textAt(event, "code"), textAt(event, "message")];
    } else {
      // A full text replaces the one before, while increments add up: "He" then "Hello" gives
      // "Hello", and so do the pieces "He" and "llo".
      whole = textAt(event, "data", "transFull") || whole;
      pieces += textAt(event, "data", "transIncre");
    }
  }
  return { text: whole || pieces, refusal };
}

/**
 * Without "data:" each line is taken as a payload of its own, which covers an answer in plain
 * JSON. Otherwise a blank line ends an event, and its other fields are dropped.
 */
function payloadsOf(stream: string): string[] {
  if (!stream.includes("data:")) return stream.split("\n");
  return stream.split("\n\n").map((event) =>
    event
      .split("\n")
      .flatMap((line) => (line.startsWith("data:") ? [line.slice(5).trim()] : []))
      .join(""),
  );
}
