/*
 * Runs `chatStream` over real HTTP against a local model server, and checks `ThinkFilter` on its
 * own. Most tests set `model.respond` to shape the reply, then call `ask`, which joins the pieces
 * and returns them with the failure, if there is one. The fields that a model refused stay
 * remembered between tests, so the tests about them use model names of their own. The list of
 * requests is not cleared either, so they are counted as a difference.
 */
import type { ServerResponse } from "node:http";
import { setImmediate as pause } from "node:timers/promises";
import { afterAll, beforeEach, expect, it, vi } from "vitest";
import { setToastDisplay } from "@/services/toast";
import { eventOf, startLanguageModel } from "../../../test/account/languageModel";
import { chatStream } from "./chatStream";
import { ThinkFilter } from "./thinkFilter";

const model = await startLanguageModel();
afterAll(model.stop);
const KEY = "sk-very-secret";
let shown: string[];
// Collects every toast. A failure has to come back as a result, so the tests expect this list to
// stay empty.
setToastDisplay({ show: ({ text }) => shown.push(text), hide: () => {} });
vi.spyOn(console, "error").mockImplementation(() => {});
beforeEach(() => {
  shown = [];
  model.respond = null;
  model.pieces = ["Fine"];
});

async function ask({
  url = model.settings.url,
  silence = 60_000,
  messages = [{ role: "user", content: "?" }],
  modelId = "small",
} = {}) {
  let text = "";
  const onText = (piece: { text: string }) => {
    text += piece.text;
  };
  // The provider "ollama" decides the field that turns thinking off, `think: false`, and the name
  // in the failure texts.
  const { failure } = await chatStream(url, "ollama", KEY, modelId, messages, onText, { silence });
  // `toEqual` ignores undefined fields, so a test that expects only `text` also proves that
  // nothing failed.
  return { text, failure };
}

it.each([
  ["a < b <t", "a < b <t"],
  ["<think>hm </b></think>Yes", "Yes"],
  ["So <think>never closed </thi", "So "],
  ["no </think> tag", "no </think> tag"],
])("shows of %j only %j, wherever it is cut", (answer, wanted) => {
  // Cuts the answer into pieces of every size, from single characters to the whole, so that each
  // tag is split at each possible place. The filter keeps state between pieces, hence a new one
  // for each size. In the first row the final "<t" could still become a tag, so it may come out
  // only with `end()`.
  for (let size = 1; size <= answer.length; size++) {
    const filter = new ThinkFilter();
    const pieces = answer.match(new RegExp(`.{1,${size}}`, "g")) ?? [];
    expect(pieces.map((piece) => filter.take(piece)).join("") + filter.end()).toBe(wanted);
  }
});

const done = "data: [DONE]\n\n";

it("reads a stream that comes byte by byte, without an empty line at its end", async () => {
  model.respond = async (response) => {
    // Thinking is opened in one event and closed in another, with an event of broken JSON between
    // them that must be skipped. `trim` takes away the empty line that would complete the last
    // event.
    const events = `${eventOf("<thi")}data: {broken\n\n${eventOf("nk>hm</think>Привет ")}${eventOf("世界 🌍")}${done.trim()}`;
    // The write happens first, as the argument is evaluated before the call. The pause lets bytes
    // leave one by one, so that characters of several bytes, such as the globe with four, arrive
    // in parts.
    for (const byte of Buffer.from(events)) await pause(response.write(Buffer.of(byte)));
    response.end();
  };
  expect(await ask()).toEqual({ text: "Привет 世界 🌍" });
});

it("ends at a finish reason, though the line stays open", async () => {
  const last = { choices: [{ delta: { content: "End" }, finish_reason: "stop" }] };
  // The response is never ended, so `ask` can resolve only by leaving the stream at the finish
  // reason. The event after it must not be shown.
  model.respond = (response) => response.write(`data: ${JSON.stringify(last)}\n\n${eventOf("more")}`);
  expect(await ask()).toEqual({ text: "End" });
});

it("sends the instructions with the last five entries", async () => {
  const talk = [..."1234567"].map((content) => ({ role: "user", content }));
  const system = { role: "system", content: "The chapter" };
  await ask({ url: `${model.settings.url}/`, messages: [system, ...talk] });
  // Of seven messages `slice(2)` leaves "3" to "7", the five that are remembered; the system
  // message is not counted. The address was given with a slash at its end, which must do no harm.
  const body = { model: "small", messages: [system, ...talk.slice(2)], stream: true, think: false };
  expect(model.asked.at(-1)).toEqual({ key: `Bearer ${KEY}`, body });
});

it("asks a model that refuses to go without thinking once more, and then remembers that", async () => {
  model.respond = (response) => {
    // The refusal names the field in its text, which is how `chatStream` finds out what to leave
    // away.
    if (!("think" in Object(model.asked.at(-1)?.body))) return response.end(eventOf("Fine") + done);
    return response.writeHead(400).end('{"error":{"message":"Unrecognized request argument: think"}}');
  };
  const before = model.asked.length;
  for (const _ of [1, 2]) expect(await ask({ modelId: "thinker" })).toEqual({ text: "Fine" });
  // The first question takes two requests, with the field and without it; the second takes one,
  // since the refusal is remembered.
  expect(model.asked.length - before).toBe(3);
  expect(shown).toEqual([]);
});

it("asks once more for the whole answer when the account may not stream, and then at once", async () => {
  model.respond = (response) => {
    const body = Object(model.asked.at(-1)?.body);
    // A reply without "data:" lines gives the parser no event, so it is read as one JSON text. Its
    // thinking is filtered out all the same.
    if (!body.stream) return response.end('{"choices":[{"message":{"content":"<think>hm</think>Whole"}}]}');
    // For "stream" the error's `param` decides, not its message.
    const error = { message: "Your organization must be verified to stream this model.", param: "stream" };
    return response.writeHead(400).end(JSON.stringify({ error }));
  };
  const before = model.asked.length;
  for (const _ of [1, 2]) expect(await ask({ modelId: "unverified" })).toEqual({ text: "Whole" });
  expect(model.asked.length - before).toBe(3);
});

const refusal = (status: number, message: string) => (response: ServerResponse) =>
  response.writeHead(status).end(JSON.stringify({ error: { message } }));
const noNetwork = "Ollama (Local) cannot be reached.";

// The two replies with status 429 differ only in their message, and must be told apart by it.
// Where "Ha" arrives before the end, the reason is a broken-off answer instead of an unreachable
// server.
it.each([
  ["a wrong key", refusal(401, `Incorrect key ${KEY}`), {}, "does not accept the login"],
  ["a used-up quota", refusal(429, "You exceeded your current quota"), {}, "quota or credit is used up"],
  ["too many requests", refusal(429, "Rate limit reached"), {}, "takes no more requests"],
  [
    "a service that fails in the middle of its answer",
    (response: ServerResponse) =>
      response.end(`${eventOf("Ha")}data: {"error":{"code":502,"message":"Overloaded"}}\n\ndata: [DONE]\n\n`),
    {},
    "is out of order",
  ],
  ["no network", null, { url: "http://127.0.0.1:1/v1" }, noNetwork],
  [
    "a cut line",
    (response: ServerResponse) => response.write(eventOf("Ha"), () => response.destroy()),
    {},
    "broke off its answer",
  ],
  [
    "an answer that ends too early",
    (response: ServerResponse) => response.end(eventOf("Ha")),
    {},
    "broke off its answer",
  ],
  [
    "an answer that grew too long",
    (response: ServerResponse) =>
      response.end(`data: {"choices":[{"delta":{"content":"Ha"},"finish_reason":"length"}]}\n\n${done}`),
    {},
    "broke off its answer",
  ],
  [
    "a whole answer that grew too long",
    (response: ServerResponse) =>
      response.end('{"choices":[{"message":{"content":"Ha"},"finish_reason":"length"}]}'),
    {},
    "broke off its answer",
  ],
  [
    "another kind of server",
    (response: ServerResponse) => response.end("<html>"),
    {},
    "gives no usable answer",
  ],
  ["a server that never answers", () => {}, { silence: 300 }, noNetwork],
])("tells of %s, and the next try works", async (_name, respond, options, reason) => {
  model.respond = respond;
  const { failure } = await ask(options);
  expect(failure).toContain(reason);
  expect(shown).toEqual([]);
  // The same server answers normally again, so a failure may leave nothing behind that spoils the
  // next question.
  model.respond = null;
  expect(await ask()).toEqual({ text: "Fine" });
});
