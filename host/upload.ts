// Sends a file as the body of a request. `fetch` would keep the whole body in memory in case of a redirect; this does
// not follow redirects.

import { createReadStream } from "node:fs";
import { stat } from "node:fs/promises";
import { request as http, type IncomingMessage } from "node:http";
import { request as https } from "node:https";
import { pipeline } from "node:stream/promises";
import type { HttpRequestHead, TransferProgress, UploadShape } from "../src/device/host/hostProtocol";
import type { OutsideReply } from "./outside";
import { HostFailure } from "./paths";

const senders: Record<string, typeof http | undefined> = { "http:": http, "https:": https };

export async function upload(
  head: HttpRequestHead,
  path: string,
  { offset, length, before, after }: UploadShape,
  gone: AbortSignal,
  report?: (progress: TransferProgress) => void,
): Promise<OutsideReply> {
  const send = senders[new URL(head.url).protocol];
  if (!send) throw new HostFailure("denied", "Only http and https");
  const size = Math.max(0, Math.min(length, (await stat(path)).size - offset));
  const headers = { ...head.headers, "content-length": size + Buffer.byteLength(before + after) };

  async function* body() {
    yield before;
    const range = { start: offset, end: offset + size - 1, highWaterMark: 1 << 20 };
    let done = 0;
    for await (const chunk of size > 0 ? createReadStream(path, range) : []) {
      yield chunk;
      done += chunk.length;
      report?.({ done, total: size });
    }
    yield after;
  }

  const reply = await new Promise<IncomingMessage>((resolve, reject) => {
    const request = send(head.url, { method: head.method, headers, signal: gone, agent: false }, resolve);
    const fail = (error: Error) => reject(new HostFailure("unreachable", error.message));
    // A server that rejects the upload may respond before it has read the whole file.
    request.on("error", fail);
    pipeline(body, request).catch(fail);
  });
  const replyHeaders = Object.fromEntries(
    Object.entries(reply.headers).map(([name, value]) => [name, String(value)]),
  );
  const { statusCode: status = 0, statusMessage: statusText = "" } = reply;
  return { head: { status, statusText, headers: replyHeaders, url: head.url }, body: reply };
}
