// The OpenAI-compatible service of the settings.

import { createParser } from "eventsource-parser";
import * as v from "valibot";
import { type RefusalReason, reasonOf, Refusal as ServiceRefusal } from "../../src/kit/util/refusal";
import { urlBelow } from "../../src/kit/util/serverAddress";
import { jsonOf, notSetUp, Refusal } from "../base/api";
import type { Settings } from "../base/settings";

export interface Message {
  role: "system" | "user" | "assistant";
  content: string;
}

/** Milliseconds; less than the app waits, so that it hears the reason. */
const SILENCE = 100_000;

/** The reply of a service that refuses to stream, as OpenAI does for accounts that are not verified. */
const streamRefusal = v.object({ error: v.object({ param: v.literal("stream") }) });
const wholeAnswer = v.object({
  choices: v.array(
    v.object({ message: v.object({ content: v.string() }), finish_reason: v.nullish(v.string()) }),
  ),
});

const chunk = v.object({
  choices: v.array(
    v.object({
      delta: v.optional(v.object({ content: v.nullish(v.string()) })),
      finish_reason: v.nullish(v.string()),
    }),
  ),
});

const brokeOff = () => new Refusal(503, "The server's language model broke off its answer.");
/** The model has reached the length that it is allowed, in the middle of its answer. */
const limitReached = brokeOff();

/** The model's answer, piece by piece. One that breaks off is a failure. */
export async function* streamAnswer(
  { languageModel }: Settings,
  messages: readonly Message[],
  gone: AbortSignal,
): AsyncGenerator<string> {
  if (!languageModel) throw notSetUp("No language model is set up on this server.");
  const { url, model, key } = languageModel;
  const late = new AbortController();
  const wait = () => setTimeout(() => late.abort(), SILENCE);
  let timer = wait();
  const pieces: string[] = [];
  let [hasBegun, ending] = [false, ""];
  const parser = createParser({
    onEvent({ data }) {
      const event = jsonOf(data);
      // Once the stream has begun, a service can only report an error inside it.
      if (v.is(v.object({ error: v.nonNullish(v.unknown()) }), event)) throw brokeOff();
      const read = v.safeParse(chunk, event);
      const choice = read.success ? read.output.choices[0] : undefined;
      if (choice?.delta?.content) pieces.push(choice.delta.content);
      hasBegun ||= !!choice;
      ending ||= choice?.finish_reason || (data === "[DONE]" ? "stop" : "");
    },
  });
  try {
    const ask = (stream: boolean) =>
      fetch(urlBelow(url, "/chat/completions", "/v1"), {
        method: "POST",
        headers: { "content-type": "application/json", ...(key && { authorization: `Bearer ${key}` }) },
        body: JSON.stringify({ model, messages, stream }),
        signal: AbortSignal.any([gone, late.signal]),
      });
    const reply = await ask(true);
    if (!reply.ok || !reply.body) {
      const said = await reply.text();
      if (!v.is(streamRefusal, jsonOf(said))) throw refusalOf(reply.status, said);
      const whole = await ask(false);
      const text = await whole.text();
      const read = v.safeParse(wholeAnswer, jsonOf(text));
      if (!read.success) throw refusalOf(whole.status, text);
      const choice = read.output.choices[0];
      yield choice?.message.content ?? "";
      if (choice?.finish_reason === "length") throw limitReached;
      return;
    }
    for await (const text of reply.body.pipeThrough(new TextDecoderStream())) {
      clearTimeout(timer);
      timer = wait();
      parser.feed(text);
      yield* pieces.splice(0);
      if (ending === "length") throw limitReached;
      if (ending) return;
    }
    throw brokeOff();
  } catch (error) {
    if (error instanceof Refusal) throw error;
    throw hasBegun ? brokeOff() : new Refusal(503, "The server's language model does not answer.");
  } finally {
    clearTimeout(timer);
    late.abort();
  }
}

const overloaded = new Refusal(
  503,
  "The server's language model is overloaded or out of order. Please try again later.",
);
const refusals: Partial<Record<RefusalReason, Refusal>> = {
  quota: new Refusal(
    503,
    "The credit for the server's language model is used up. Please tell whoever runs the server.",
  ),
  busy: overloaded,
  outOfOrder: overloaded,
  model: new Refusal(
    503,
    "The server has no language model of the name in its settings. Please tell whoever runs the server.",
  ),
  tooLong: new Refusal(503, "The text is too long for the server's language model."),
};

function refusalOf(status: number, said: string): Refusal {
  const text = "The server's language model refused the request (status {{status}}).";
  const known = refusals[reasonOf(new ServiceRefusal("", status, said))];
  return known ?? new Refusal(503, text, { values: { status } });
}

interface Task {
  task: string;
  input: unknown;
}

export const unusable = () =>
  new Refusal(503, "The server's language model gave an answer that cannot be used.");

/** Gives the model a task on `input`, and its answer when that is a JSON object of the shape. */
export async function askForJson<Answer>(
  settings: Settings,
  { shape, ...task }: Task & { shape: v.GenericSchema<unknown, Answer> },
  gone: AbortSignal,
): Promise<Answer> {
  const answer = await askForObject(settings, task, gone);
  const read = v.safeParse(shape, jsonOf(answer.slice(0, answer.lastIndexOf("}") + 1)));
  if (!read.success) throw unusable();
  return read.output;
}

/** The answer from its first brace on. It may end at the model's limit, or go on behind the object. */
export async function askForObject(
  settings: Settings,
  { task, input }: Task,
  gone: AbortSignal,
): Promise<string> {
  const messages: Message[] = [
    { role: "system", content: `${task} Reply with that JSON object and nothing else.` },
    { role: "user", content: JSON.stringify(input) },
  ];
  let text = "";
  try {
    for await (const piece of streamAnswer(settings, messages, gone)) text += piece;
  } catch (error) {
    if (error !== limitReached) throw error;
  }
  // Models put their reasoning before the JSON, and code fences around it.
  const answer = text.slice(text.lastIndexOf("</think>") + 1);
  return answer.includes("{") ? answer.slice(answer.indexOf("{")) : "";
}
