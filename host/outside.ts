// HTTP requests to other servers, without a browser's restrictions on methods, headers and origins.

import { lookup } from "node:dns/promises";
import type { WriteStream } from "node:fs";
import { statfs } from "node:fs/promises";
import { dirname } from "node:path";
import { Readable, Transform } from "node:stream";
import { pipeline } from "node:stream/promises";
import type { HttpReplyHead, HttpRequestHead, TransferProgress } from "../src/device/host/hostProtocol";
import { type Asked, afterRedirect, MOST_REDIRECTS } from "../src/device/network/redirects";
import { pourAside } from "./files";
import { HostFailure } from "./paths";

/** Bytes of a download between two looks at the disk. */
const LOOK_EVERY = 64 << 20;

export interface OutsideReply {
  head: HttpReplyHead;
  body: Readable | null;
}

export class Outside {
  /** `isOwn` tells whether a URL would be the host's own if it led to this computer. Such URLs are refused. */
  constructor(private readonly isOwn: (url: URL) => boolean) {}

  async request(head: HttpRequestHead, body: BodyInit | null, gone?: AbortSignal): Promise<OutsideReply> {
    const late = new AbortController();
    const timer = head.timeout > 0 ? setTimeout(() => late.abort(), head.timeout) : undefined;
    try {
      const reply = await this.follow(head, body, gone ? AbortSignal.any([gone, late.signal]) : late.signal);
      const headers = Object.fromEntries(reply.headers);
      const stream = reply.body && Readable.fromWeb(reply.body as import("node:stream/web").ReadableStream);
      // The connection may break before the body is read. Without a listener, the error event would crash the host.
      stream?.on("error", () => {});
      return {
        head: { status: reply.status, statusText: reply.statusText, headers, url: reply.url || head.url },
        body: stream,
      };
    } catch (error) {
      if (error instanceof HostFailure) throw error;
      if (late.signal.aborted) throw new HostFailure("timeout", "The server did not answer in time");
      const cause =
        error instanceof Error && error.cause instanceof Error ? error.cause.message : String(error);
      throw new HostFailure("unreachable", cause);
    } finally {
      clearTimeout(timer);
    }
  }

  /** Downloads a URL to a file, which appears only when it is complete. An error status leaves no file. */
  async download(
    head: HttpRequestHead,
    path: string,
    report: (progress: TransferProgress) => void,
    gone: AbortSignal,
  ): Promise<HttpReplyHead> {
    const reply = await this.request(head, null, gone);
    if (reply.head.status < 200 || reply.head.status > 299 || !reply.body) {
      reply.body?.destroy();
      return reply.head;
    }
    const encoded = reply.head.headers["content-encoding"];
    const total = encoded ? 0 : Number(reply.head.headers["content-length"] ?? 0);
    let done = 0;
    let nextLook = LOOK_EVERY;
    const body = reply.body;
    // With a small buffer, the download would pause for the disk after every chunk.
    const fill = async (file: WriteStream) => {
      await pipeline(
        body,
        countBytes(async (size) => {
          done += size;
          report({ done, total });
          if (done < nextLook) return;
          nextLook = done + LOOK_EVERY;
          await leaveRoom(path);
        }),
        file,
      );
      if (total > 0 && done !== total) throw new HostFailure("unreachable", "The connection ended early");
    };
    await pourAside(path, fill, 4 << 20);
    return reply.head;
  }

  /** Follows redirects, and checks every URL on the way. */
  private async follow(
    first: HttpRequestHead,
    firstBody: BodyInit | null,
    signal: AbortSignal,
  ): Promise<Response> {
    let asked: Asked = { ...first, hasBody: firstBody !== null };
    for (let turn = 0; turn <= MOST_REDIRECTS; turn++) {
      const { url, method, headers, hasBody } = asked;
      await this.check(new URL(url));
      const body = hasBody ? firstBody : null;
      const reply = await fetch(url, { method, headers, body, redirect: "manual", signal });
      const next = first.followRedirects && afterRedirect(asked, reply.status, reply.headers.get("location"));
      if (!next) return reply;
      await reply.body?.cancel();
      asked = next;
    }
    throw new HostFailure("unreachable", "Too many redirects");
  }

  /** Rejects URLs that the app must not request. */
  async check(url: URL): Promise<void> {
    if (!/^https?:$/.test(url.protocol)) throw new HostFailure("denied", "Only http and https");
    if (!this.isOwn(url)) return;
    const found = await lookup(url.hostname.replace(/^\[|\]$/g, ""), { all: true });
    if (found.some(({ address }) => /^(127\.|0\.0\.0\.0$|::1?$|::ffff:(127\.|7f))/.test(address))) {
      throw new HostFailure("denied", "This address is the app's own");
    }
  }
}

function countBytes(count: (size: number) => Promise<void>): Transform {
  return new Transform({
    transform(chunk: Buffer, _encoding, next) {
      count(chunk.length).then(() => next(null, chunk), next);
    },
  });
}

/** An answer can unpack without an end. It must not take the room that the library itself needs for its changes. */
async function leaveRoom(path: string): Promise<void> {
  const { bavail, bsize } = await statfs(dirname(path));
  if (bavail * bsize < 4 * LOOK_EVERY) throw new HostFailure("full", "The disk is full");
}
