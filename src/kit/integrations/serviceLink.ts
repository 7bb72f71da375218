// Talks JSON with an outside service, and writes its failures to the log without the user's key.

import { request } from "@/device/network/http";
import { parseJson } from "../util/json";
import { maskSecrets, rememberSecretsOf } from "../util/maskSecrets";
import { Refusal } from "../util/refusal";
import type { ServiceRecord } from "./serviceRecords";

export interface ServiceReply {
  isGood: boolean;
  status: number;
  statusText: string;
  /** Parsed; null when it is no JSON. */
  body: unknown;
  text: string;
}

/** Called after each export, with whether it has reached the service. */
export type OnOutcome = (service: string, hasArrived: boolean) => void;

/** Milliseconds. Exports run in the background, but the next one for the same book waits for this one. */
const TIMEOUT = 120_000;

export class ServiceLink {
  /** `tag` begins every line in the log. */
  constructor(
    private readonly tag: string,
    record: ServiceRecord,
    private readonly base = "",
    private readonly headers: Record<string, string> = {},
  ) {
    rememberSecretsOf(record);
  }

  /** Rejects only when there was no reply. */
  async call(method: string, path: string, content?: object): Promise<ServiceReply> {
    const body = content && JSON.stringify(content);
    const headers = { ...(body && { "Content-Type": "application/json" }), ...this.headers };
    const reply = await request({ url: this.base + path, method, headers, body, timeout: TIMEOUT });
    const { status, statusText } = reply;
    const text = await reply.text();
    return { isGood: status >= 200 && status < 300, status, statusText, body: parseJson(text) ?? null, text };
  }

  /** The body of a good reply. Any other is logged as `line` and fails as `failure`, both followed by its status. */
  expect(reply: ServiceReply, line: string, failure: string): unknown {
    if (reply.isGood) return reply.body;
    this.logRefusal(line, reply);
    throw new Refusal(`${failure}: ${statusOf(reply)}`, reply.status, reply.text);
  }

  logRefusal(line: string, reply: ServiceReply): void {
    this.log(`${line}: HTTP ${statusOf(reply)}`, reply.body);
  }

  log(line: string, ...details: unknown[]): void {
    const told = details.map((detail) => (detail instanceof Error ? detail.message : JSON.stringify(detail)));
    console.error(maskSecrets([`[${this.tag}] ${line}`, ...told].join(" ")));
  }
}

const statusOf = ({ status, statusText }: ServiceReply): string => `${status} ${statusText}`;
