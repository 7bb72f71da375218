// Asks an OpenAI-compatible service of the user's own, and hands the answer on while it arrives.

import { utf8ToBytes } from "@noble/hashes/utils.js";
import { createParser } from "eventsource-parser";
import type { HttpReply } from "@/device/network/http";
import { type Exchange, replyTexts, type StreamPiece } from "@/kit/account/exchange";
import type { ChatMessage } from "@/kit/account/readerRequest";
import { getDisableThinkingParams } from "@/kit/config/disableThinkingParams";
import { dig, textAt } from "@/kit/util/dig";
import { parseJson } from "@/kit/util/json";
import { rememberSecret } from "@/kit/util/maskSecrets";
import { explainFailure } from "@/services/explainFailure";
import { ServiceAnswer, ServiceRefusal } from "../serviceHttp";
import { modelUrl, serverName } from "./aiModels";
import { ThinkFilter } from "./thinkFilter";

const REMEMBERED = 5;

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
  let isFinished = false;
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
      pass(filter.take(textAt(choice, "delta", "content")));
      isFinished = data.trim() === "[DONE]" || !!dig(choice, "finish_reason");
    },
  });
  const wanted: Exchange = {
    url: modelUrl({ providerId, endpoint }, "/chat/completions"),
    headers: apiKey ? { Authorization: `Bearer ${apiKey}` } : {},
    data: { model: modelId, messages: latest(messages), stream: true },
    ...limits,
  };
  try {
    for await (const text of quickestReply(wanted, getDisableThinkingParams(providerId))) {
      parser.feed(text);
      if (isFinished) break;
    }
    // The last event may lack the empty line that ends it.
    parser.feed("\n\n");
    return { done: true };
  } catch (error) {
    if (limits.signal?.aborted) return { done: true };
    console.error("The model gave no whole answer:", error);
    return { done: true, failure: explainFailure(serverName({ providerId, endpoint }), error) };
  } finally {
    pass(filter.end());
  }
}

/** Models (address and name) that reject the fields for turning thinking off. */
const thinkers = new Set<string>();

/** Asks again without the fields for turning thinking off when the model rejects them by name. */
async function* quickestReply(wanted: Exchange, noThinking: object): AsyncGenerator<string> {
  const model = `${wanted.url} ${textAt(wanted.data, "model")}`;
  if (!thinkers.has(model)) {
    try {
      yield* replyTexts({ ...wanted, data: { ...Object(wanted.data), ...noThinking } }, refuse);
      return;
    } catch (error) {
      if (!isRefusalOf(Object.keys(noThinking), error)) throw error;
      thinkers.add(model);
    }
  }
  yield* replyTexts(wanted, refuse);
}

const isRefusalOf = (fields: readonly string[], error: unknown): boolean =>
  error instanceof ServiceRefusal &&
  [400, 422].includes(error.answer.status) &&
  fields.some((field) => error.answer.text.includes(field));

/** The latest messages, and always the system message, which holds the chapter. */
function latest(messages: readonly ChatMessage[]): ChatMessage[] {
  const system = messages.filter(({ role }) => role === "system");
  return [...system, ...messages.filter(({ role }) => role !== "system").slice(-REMEMBERED)];
}

async function refuse(reply: HttpReply): Promise<void> {
  if (reply.status >= 200 && reply.status < 300) return;
  throw new ServiceRefusal(new ServiceAnswer(reply.status, reply.statusText, await reply.bytes()));
}
