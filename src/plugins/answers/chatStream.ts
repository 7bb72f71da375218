// Asks an OpenAI-compatible service of the user's own, and hands the answer on while it arrives.

import { utf8ToBytes } from "@noble/hashes/utils.js";
import { createParser } from "eventsource-parser";
import { DeviceError } from "@/device/deviceError";
import type { HttpReply } from "@/device/network/http";
import { type Exchange, replyTexts, type StreamPiece } from "@/kit/account/exchange";
import type { ChatMessage } from "@/kit/account/readerRequest";
import { getDisableThinkingParams } from "@/kit/config/disableThinkingParams";
import { dig, textAt } from "@/kit/util/dig";
import { parseJson } from "@/kit/util/json";
import { rememberSecret } from "@/kit/util/maskSecrets";
import { Refusal } from "@/kit/util/refusal";
import type { TextKey } from "@/locales/textKey";
import { explainFailure } from "@/services/explainFailure";
import { ServiceAnswer, ServiceRefusal } from "../serviceHttp";
import { modelUrl, serverName } from "./aiModels";
import { ThinkFilter } from "./thinkFilter";

const REMEMBERED = 5;
const brokeOff: TextKey = "{{name}} broke off its answer. Please try again.";

/** Never rejects. A failure is told in the user's language. */
export async function chatStream(
  endpoint: string,
  providerId: string,
  apiKey: string,
  modelId: string,
  messages: readonly ChatMessage[],
  onText: (piece: StreamPiece) => void,
  limits: Pick<Exchange, "signal" | "silence"> = {},
): Promise<{ done: true; failure?: string }> {
  rememberSecret(apiKey);
  const filter = new ThinkFilter();
  const pass = (text: string) => text && onText({ text });
  const take = (choice: unknown, part: "delta" | "message") => {
    pass(filter.take(textAt(choice, part, "content")));
    // The model has reached the length that it is allowed, in the middle of its answer.
    if (dig(choice, "finish_reason") === "length") throw new Error(brokeOff);
  };
  let [hasBegun, isFinished] = [false, false];
  const parser = createParser({
    onEvent({ data }) {
      if (isFinished) return;
      const event = parseJson(data);
      const error = dig(event, "error");
      // Once the stream has begun, a service can only report an error inside it.
      if (error) {
        const code = Number(dig(error, "code"));
        const status = code >= 400 && code < 600 ? code : 500;
        throw new ServiceRefusal(new ServiceAnswer(status, "", utf8ToBytes(JSON.stringify(error))));
      }
      const choice = dig(event, "choices", 0);
      take(choice, "delta");
      isFinished = data.trim() === "[DONE]" || !!dig(choice, "finish_reason");
      hasBegun ||= isFinished || !!choice;
    },
  });
  const wanted: Exchange = {
    url: modelUrl({ providerId, endpoint }, "/chat/completions"),
    headers: apiKey ? { Authorization: `Bearer ${apiKey}` } : {},
    data: {
      model: modelId,
      messages: latest(messages),
      stream: true,
      ...getDisableThinkingParams(providerId),
    },
    ...limits,
  };
  /** Only as long as it is no stream. */
  let whole = "";
  try {
    for await (const text of acceptedReply(wanted)) {
      parser.feed(text);
      if (isFinished) break;
      if (!hasBegun) whole += text;
    }
    // The last event may lack the empty line that ends it.
    parser.feed("\n\n");
    if (!hasBegun) take(choiceIn(whole), "message");
    else if (!isFinished) throw new Error(brokeOff);
    return { done: true };
  } catch (error) {
    if (limits.signal?.aborted) return { done: true };
    console.error("The model gave no whole answer:", error);
    const reason = hasBegun && error instanceof DeviceError ? new Error(brokeOff) : error;
    return { done: true, failure: explainFailure(serverName({ providerId, endpoint }), reason) };
  } finally {
    pass(filter.end());
  }
}

/** Of an answer that came in one piece. */
function choiceIn(reply: string): unknown {
  const choice = dig(parseJson(reply), "choices", 0);
  if (!textAt(choice, "message", "content")) throw new Refusal("The answer holds no text", 200, reply);
  return choice;
}

const needed = new Set(["model", "messages"]);

/** The fields that a model refuses, by its address and name. */
const refusedFields = new Map<string, Set<string>>();

/**
 * Asks again without a field that the model rejects by name: one for turning thinking off, or "stream", which OpenAI
 * allows only to some accounts.
 */
async function* acceptedReply(wanted: Exchange): AsyncGenerator<string> {
  const model = `${wanted.url} ${textAt(wanted.data, "model")}`;
  const refused = refusedFields.get(model) ?? new Set();
  refusedFields.set(model, refused);
  for (;;) {
    const fields = Object.entries(Object(wanted.data)).filter(([name]) => !refused.has(name));
    try {
      yield* replyTexts({ ...wanted, data: Object.fromEntries(fields) }, refuse);
      return;
    } catch (error) {
      const named = fields
        .map(([name]) => name)
        .filter((name) => !needed.has(name) && isRefusalOf(name, error));
      if (named.length === 0) throw error;
      for (const name of named) refused.add(name);
    }
  }
}

function isRefusalOf(field: string, error: unknown): boolean {
  if (!(error instanceof ServiceRefusal) || ![400, 422].includes(error.answer.status)) return false;
  return field === "stream"
    ? textAt(error.answer.data, "error", "param") === field
    : error.answer.text.includes(field);
}

/** The latest messages, and always the system message, which holds the chapter. */
function latest(messages: readonly ChatMessage[]): ChatMessage[] {
  const system = messages.filter(({ role }) => role === "system");
  return [...system, ...messages.filter(({ role }) => role !== "system").slice(-REMEMBERED)];
}

async function refuse(reply: HttpReply): Promise<void> {
  if (reply.status >= 200 && reply.status < 300) return;
  throw new ServiceRefusal(new ServiceAnswer(reply.status, reply.statusText, await reply.bytes()));
}
