// One request on the wire and its reply, whole or as a stream of events. A server that falls silent counts as gone,
// since all other requests wait behind this one.

import { createParser } from "eventsource-parser";
import * as v from "valibot";
import { DeviceError } from "@/device/deviceError";
import { refuseFlood } from "@/device/largest";
import { type FileForm, type HttpReply, request, uploadForm } from "@/device/network/http";
import { parseJson } from "../util/json";
import { envelope, networkFailure, otherFailure, type ServerReply } from "./serverReply";

/** Milliseconds; a language model on a slow computer can take more than a minute. */
const SILENCE = 120_000;

export interface Exchange {
  url: string;
  headers: Record<string, string>;
  data?: unknown;
  form?: FileForm;
  signal?: AbortSignal;
  /** Milliseconds without data after which the server counts as unreachable. */
  silence?: number;
}

export interface StreamPiece {
  text: string;
}

/** `done` after a whole answer; else `code` and `msg` tell why it ended. */
export interface StreamEnd extends Partial<ServerReply> {
  done?: boolean;
}

const piece = v.object({ text: v.string() });
const streamMessage = v.object({ done: v.optional(v.boolean()), data: v.optional(v.unknown()) });

/** Throws when the server does not answer, or something else does, such as a proxy. */
export async function exchange({ form, ...wanted }: Exchange): Promise<ServerReply> {
  let text = "";
  if (form) {
    text = await formReplyText(form, wanted);
  } else {
    for await (const part of replyTexts(wanted)) text += part;
  }
  const reply = v.safeParse(envelope, parseJson(text));
  if (!reply.success) throw new Error("The server's reply cannot be read");
  return reply.output;
}

export async function exchangeStream(
  wanted: Exchange,
  onPiece: (piece: StreamPiece) => void,
): Promise<StreamEnd> {
  let end: StreamEnd | undefined;
  const parser = createParser({
    onEvent({ event, data }) {
      if (end) return;
      if (event === "error") {
        const reply = v.safeParse(envelope, parseJson(data));
        end = reply.success ? reply.output : otherFailure(data);
        if (v.is(piece, end.data)) onPiece(end.data);
        return;
      }
      const message = parseJson(data);
      if (!v.is(streamMessage, message)) return;
      if (message.done) end = message;
      else if (v.is(piece, message.data)) onPiece(message.data);
    },
  });
  for await (const text of replyTexts(wanted)) {
    parser.feed(text);
    if (end) return end;
  }
  return networkFailure();
}

export function replyOfFailure(error: unknown): ServerReply<never> {
  const isSilence = error instanceof DeviceError && ["unreachable", "timeout"].includes(error.code);
  return isSilence ? networkFailure() : otherFailure(error instanceof Error ? error.message : "");
}

/** Yields the reply's text as it arrives. `check` throws for an error status. */
export async function* replyTexts(
  { url, headers, data, signal, silence = SILENCE }: Exchange,
  check: (reply: HttpReply) => void | Promise<void> = checkStatus,
): AsyncGenerator<string> {
  const ending = new AbortController();
  const end = () => ending.abort();
  signal?.addEventListener("abort", end);
  if (signal?.aborted) end();
  try {
    const reply = await request({
      url,
      method: "POST",
      headers: { ...headers, "Content-Type": "application/json" },
      body: JSON.stringify(data),
      timeout: silence,
      signal: ending.signal,
    });
    const late = setTimeout(end, silence);
    await Promise.resolve(reply)
      .then(check)
      .finally(() => clearTimeout(late));
    const reader = reply.stream?.getReader();
    const decoder = new TextDecoder();
    let length = 0;
    while (reader) {
      const timer = setTimeout(end, silence);
      const { done, value } = await reader
        .read()
        .catch(() => {
          throw new DeviceError({ code: "unreachable", message: "The connection ended early" });
        })
        .finally(() => clearTimeout(timer));
      if (done) return;
      length += value.length;
      refuseFlood(length);
      yield decoder.decode(value, { stream: true });
    }
  } finally {
    signal?.removeEventListener("abort", end);
    end();
  }
}

async function formReplyText(form: FileForm, { url, headers }: Exchange): Promise<string> {
  const ending = new AbortController();
  const wait = () => setTimeout(() => ending.abort(), SILENCE);
  let timer = wait();
  const onProgress: FileForm["onProgress"] = (progress) => {
    clearTimeout(timer);
    timer = wait();
    form.onProgress?.(progress);
  };
  try {
    const reply = await uploadForm({ ...form, onProgress }, { url, headers, signal: ending.signal });
    checkStatus(reply);
    return reply.text;
  } catch (error) {
    throw ending.signal.aborted ? new DeviceError({ code: "timeout", message: "No answer in time" }) : error;
  } finally {
    clearTimeout(timer);
  }
}

function checkStatus({ status }: { status: number }): void {
  if (status < 200 || status > 299) throw new Error(`Request failed with status code ${status}`);
}
