// Requests to servers outside, without the limits of a browser page: any method, any header, any host.

import { createWriteStream } from "node:fs";
import { Readable, Transform } from "node:stream";
import { pipeline } from "node:stream/promises";
import type { HttpReplyHead, HttpRequestHead, TransferProgress } from "../src/device/hostProtocol";
import { writeAside } from "./files";
import { HostFailure } from "./paths";

export interface OutsideReply {
  head: HttpReplyHead;
  body: Readable | null;
}

export async function request(
  head: HttpRequestHead,
  body: BodyInit | null,
  gone?: AbortSignal,
): Promise<OutsideReply> {
  if (!/^https?:$/.test(new URL(head.url).protocol)) throw new HostFailure("denied", "Only http and https");
  const late = new AbortController();
  const timer = head.timeout > 0 ? setTimeout(() => late.abort(), head.timeout) : undefined;
  try {
    const reply = await fetch(head.url, {
      method: head.method,
      headers: head.headers,
      body,
      redirect: head.followRedirects ? "follow" : "manual",
      signal: gone ? AbortSignal.any([gone, late.signal]) : late.signal,
    });
    const headers = Object.fromEntries(reply.headers);
    return {
      head: { status: reply.status, headers, url: reply.url || head.url },
      body: reply.body ? Readable.fromWeb(reply.body as import("node:stream/web").ReadableStream) : null,
    };
  } catch (error) {
    if (late.signal.aborted) throw new HostFailure("timeout", "The server did not answer in time");
    const cause =
      error instanceof Error && error.cause instanceof Error ? error.cause.message : String(error);
    throw new HostFailure("unreachable", cause);
  } finally {
    clearTimeout(timer);
  }
}

/** Fetches an address into a file; the file gets its name when it is complete. A refusal leaves no file. */
export async function download(
  head: HttpRequestHead,
  path: string,
  report: (progress: TransferProgress) => void,
  gone: AbortSignal,
): Promise<HttpReplyHead> {
  const reply = await request(head, null, gone);
  if (reply.head.status < 200 || reply.head.status > 299 || !reply.body) {
    reply.body?.destroy();
    return reply.head;
  }
  const encoded = reply.head.headers["content-encoding"];
  const total = encoded ? 0 : Number(reply.head.headers["content-length"] ?? 0);
  let done = 0;
  const body = reply.body;
  await writeAside(path, async (temporary) => {
    await pipeline(
      body,
      countBytes((size) => {
        done += size;
        report({ done, total });
      }),
      createWriteStream(temporary),
    );
    if (total > 0 && done !== total) throw new HostFailure("unreachable", "The connection ended early");
  });
  return reply.head;
}

function countBytes(count: (size: number) => void): Transform {
  return new Transform({
    transform(chunk: Buffer, _encoding, next) {
      count(chunk.length);
      next(null, chunk);
    },
  });
}
