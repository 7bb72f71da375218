// How the adapters talk to their services. A failure's message holds what the service said, for the log, and never a key.

import { DeviceError } from "@/device/deviceError";
import { request } from "@/device/network/http";
import type { PluginConfig } from "@/kit/records/records";
import { dig, textAt } from "@/kit/util/dig";
import { parseJson } from "@/kit/util/json";
import { maskSecrets, rememberSecretsOf } from "@/kit/util/maskSecrets";
import { Refusal } from "@/kit/util/refusal";
import { percentEncode } from "@/kit/util/signing";
import type { TextKey } from "@/locales/textKey";

export interface ServiceRequest {
  url: string;
  query?: Record<string, string | undefined>;
  headers?: Record<string, string | undefined>;
  /** A text goes as it is, anything else as JSON. Without one the request is a GET. */
  body?: string | object;
  /** Milliseconds for the whole exchange. */
  timeout?: number;
  /** Aborts the request. */
  signal?: AbortSignal;
}

export class ServiceAnswer {
  constructor(
    readonly status: number,
    readonly statusText: string,
    readonly bytes: Uint8Array,
  ) {}

  get text(): string {
    return new TextDecoder().decode(this.bytes);
  }

  /** Parsed where it is JSON, else the text. */
  get data(): unknown {
    const { text } = this;
    return parseJson(text) ?? text;
  }
}

/** Resolves whatever the status is; rejects when there is no reply. */
export type HttpClient = (wanted: ServiceRequest) => Promise<ServiceAnswer>;

export const httpClient: HttpClient = async (wanted) => {
  const { url, query = {}, headers = {}, body, timeout = 60_000, signal } = wanted;
  const search = given(query)
    .map((pair) => pair.map(percentEncode).join("="))
    .join("&");
  const isJson = typeof body === "object";
  const late = new AbortController();
  const end = () => late.abort();
  const timer = setTimeout(end, timeout);
  signal?.addEventListener("abort", end);
  try {
    if (signal?.aborted) end();
    const reply = await request({
      url: search ? `${url}${url.includes("?") ? "&" : "?"}${search}` : url,
      method: body === undefined ? "GET" : "POST",
      headers: {
        ...(isJson && { "Content-Type": "application/json" }),
        ...Object.fromEntries(given(headers)),
      },
      body: isJson ? JSON.stringify(body) : body,
      signal: late.signal,
    });
    return new ServiceAnswer(reply.status, reply.statusText, await reply.bytes());
  } catch (error) {
    throw late.signal.aborted
      ? new DeviceError({ code: "timeout", message: "The server did not answer in time" })
      : error;
  } finally {
    clearTimeout(timer);
    signal?.removeEventListener("abort", end);
  }
};

/** For services whose credentials are incomplete. */
export const NO_KEY: TextKey = "{{name}} needs a key on this device. Please enter it in the settings.";

/** A service has answered with an error. */
export class ServiceRefusal extends Refusal {
  constructor(readonly answer: ServiceAnswer) {
    super(reasonIn(answer), answer.status, answer.text);
  }
}

/** For services that report errors with status 200 and a code of their own. */
export function throwRefusal(code: string, message: string): never {
  throw new Refusal(maskSecrets(message), code, `${code} ${message}`);
}

/** A client that rejects when the service answers with an error status. */
export function strictClient(client: HttpClient, config: PluginConfig): HttpClient {
  rememberSecretsOf(config);
  return async (wanted) => {
    const answer = await client(wanted);
    if (answer.status >= 200 && answer.status < 300) return answer;
    throw new ServiceRefusal(answer);
  };
}

/** The service's error message, without any keys that it quotes. */
export function reasonIn({ status, statusText, data }: ServiceAnswer): string {
  // An HTML error page would only fill the log with markup.
  if (typeof data === "string" && data.trim() && !/^\s*</.test(data)) return maskSecrets(data).slice(0, 500);
  const first = (...names: string[]) => names.map((name) => dig(data, name)).find(Boolean);
  const told = first("message", "Message", "errorMsg", "error", "detail");
  const message = textAt(told) || textAt(told, "message") || statusText || "Request failed";
  return `${textAt(first("code", "Code", "errorCode")) || status}: ${maskSecrets(message)}`;
}

/** The fields that have a value, in their order. */
export function given(fields: Record<string, string | undefined>): [string, string][] {
  return Object.entries(fields).flatMap(([name, value]): [string, string][] =>
    value === undefined ? [] : [[name, value]],
  );
}
