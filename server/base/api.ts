// The form of the server's interface. Every reply has the HTTP status 200 and an envelope with a code of its own; a
// route returns the envelope's data or throws a `Refusal`. A body is read only when its route asks, and up to a limit.

import type { IncomingMessage } from "node:http";
import { isIP } from "node:net";
import { finished } from "node:stream/promises";
import type { HttpBindings } from "@hono/node-server";
import type { Context } from "hono";
import { streamSSE } from "hono/streaming";
import * as v from "valibot";

export type ServerEnv = { Bindings: HttpBindings };

export const KB = 1024;
export const MB = 1024 * KB;
export const LARGEST_BODY = 100 * MB;

type TextValues = Record<string, string | number>;

/** An error reply. The app translates `text`, so each one is a key in its catalogues. */
export class Refusal extends Error {
  readonly values?: TextValues;
  readonly data: unknown;

  constructor(
    readonly code: number,
    readonly text: string,
    { values, data = null }: { values?: TextValues; data?: unknown } = {},
  ) {
    super(text.replace(/\{\{(\w+)\}\}/g, (placeholder, name) => String(values?.[name] ?? placeholder)));
    this.values = values;
    this.data = data;
  }
}

/** For features that the operator has to set up first. */
export const notSetUp = (text: string, values?: TextValues): Refusal => new Refusal(501, text, { values });

/** Routes by their paths below `/api/v1/`. */
export type Routes = Record<string, (call: Call) => unknown>;

const entries = v.custom<Iterable<[string, unknown]>>((form) => form instanceof FormData);

export class Call {
  constructor(private readonly context: Context<ServerEnv>) {}

  get token(): string {
    return this.context.req.header("authorization")?.replace(/^Bearer\s*/, "") ?? "";
  }

  /** The address that the request came from. A proxy on this computer names it last. */
  get peer(): string {
    const { socket, headers } = this.context.env.incoming;
    const { remoteAddress = "" } = socket;
    const [named = ""] = /[^\s,]+$/.exec(String(headers["x-forwarded-for"] ?? "")) ?? [];
    return isIP(named) && /^(::ffff:)?127\.|^::1$/.test(remoteAddress) ? named : remoteAddress;
  }

  /** Aborts when the client has disconnected. */
  get gone(): AbortSignal {
    return this.context.req.raw.signal;
  }

  /** Bytes of the body; infinite when its sender does not say. */
  get size(): number {
    return Number(this.context.env.incoming.headers["content-length"] ?? Number.POSITIVE_INFINITY);
  }

  /** Whether its body or its reply is on the way; in between the server works on it. */
  get isMoving(): boolean {
    const { incoming, outgoing } = this.context.env;
    return !incoming.complete || outgoing.headersSent;
  }

  /** Bytes that have come and gone, also those of earlier calls on the same connection. */
  get moved(): number {
    const { socket } = this.context.env.incoming;
    return socket.bytesRead + socket.bytesWritten;
  }

  hangUp(): void {
    this.context.env.incoming.socket.destroy();
  }

  /** Runs when the reply has been sent or the client has disconnected. */
  onEnd(run: () => void): void {
    const { outgoing } = this.context.env;
    if (outgoing.closed) run();
    else outgoing.once("close", run);
  }

  async json<Body>(shape: v.GenericSchema<unknown, Body>, limit = 64 * KB): Promise<Body> {
    const read = v.safeParse(shape, jsonOf((await this.bytes(limit)).toString()));
    if (read.success) return read.output;
    const values = { part: v.getDotPath(read.issues[0]) ?? "body" };
    throw new Refusal(400, "The server did not understand the request ({{part}}).", { values });
  }

  /** A form with the field "file". */
  async form(limit: number): Promise<{ file: Buffer; field: (name: string) => string }> {
    const headers = { "content-type": this.context.req.header("content-type") ?? "" };
    const body = new Uint8Array(await this.bytes(limit + 64 * KB));
    const form = await new Response(body, { headers }).formData().catch(() => null);
    // React Native's type of a form hides Node's.
    const fields = new Map<string, unknown>(v.is(entries, form) ? form : []);
    const file = fields.get("file");
    if (!(file instanceof Blob))
      throw new Refusal(400, "The server did not understand the request ({{part}}).", {
        values: { part: "file" },
      });
    return { file: Buffer.from(await file.arrayBuffer()), field: (name) => String(fields.get(name) ?? "") };
  }

  private async bytes(limit: number): Promise<Buffer> {
    const { incoming } = this.context.env;
    const tooLarge = () => new Refusal(413, "This is too large for the server.");
    if (Number(incoming.headers["content-length"]) > limit) throw tooLarge();
    // Collecting chunks and joining them at the end would take twice the memory.
    let body = Buffer.allocUnsafe(this.size < limit ? this.size : 0);
    let size = 0;
    for await (const chunk of incoming.iterator({ destroyOnReturn: false })) {
      if (size + chunk.length > limit) throw tooLarge();
      if (size + chunk.length > body.length)
        body = Buffer.concat([body.subarray(0, size)], Math.min(this.size, 2 * (size + chunk.length), limit));
      size += chunk.copy(body, size);
    }
    return body.subarray(0, size);
  }
}

type Report = (error: unknown, context: Context<ServerEnv>) => void;

export function answerWith(route: Routes[string], report: Report) {
  return async (context: Context<ServerEnv>) => {
    try {
      return context.json({ code: 200, msg: "success", data: (await route(new Call(context))) ?? null });
    } catch (error) {
      // A device that is cut off while it sends would not hear that it only has to renew its token, or to wait.
      if (error instanceof Refusal && [402, 429].includes(error.code)) await passOver(context.env.incoming);
      return context.json(envelopeOf(error, () => report(error, context)));
    }
  };
}

/** Routes that stream a text. */
export type Streams = Record<string, (call: Call) => AsyncIterable<string>>;

export function streamWith(route: Streams[string], report: Report) {
  return (context: Context<ServerEnv>) =>
    streamSSE(context, async (stream) => {
      try {
        for await (const text of route(new Call(context))) {
          await stream.writeSSE({ data: JSON.stringify({ done: false, data: { text } }) });
        }
        await stream.writeSSE({ data: JSON.stringify({ done: true }) });
      } catch (error) {
        const { code, data: _, ...told } = envelopeOf(error, () => report(error, context));
        const isOfSession = code === 401 || code === 402;
        await stream.writeSSE({
          event: "error",
          data: JSON.stringify({ code: isOfSession ? code : 20006, ...told }),
        });
      }
    });
}

/** Reads the body to its end and discards it, unless it is larger than any route accepts. */
async function passOver(body: IncomingMessage): Promise<void> {
  if (Number(body.headers["content-length"]) <= LARGEST_BODY) await finished(body.resume()).catch(() => {});
}

function envelopeOf(error: unknown, report: () => void) {
  if (error instanceof Refusal) {
    const { code, message, text, values, data } = error;
    return { code, msg: message, ...(values && { wording: { text, values } }), data };
  }
  report();
  return { code: 500, msg: "The server has failed.", data: null };
}

/** Undefined for what is not JSON. */
export function jsonOf(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

/** A text of at most this many characters. */
export const textUpTo = (length: number) => v.pipe(v.string(), v.maxLength(length));
