// Answers a request with a file: whole or one range of it, never from a cache.

import { createReadStream, type Stats } from "node:fs";
import { stat } from "node:fs/promises";
import type { IncomingMessage, ServerResponse } from "node:http";
import { extname } from "node:path";
import { pipeline } from "node:stream/promises";

const TYPES: Record<string, string> = {
  ".html": "text/html; charset=utf-8",
  ".js": "text/javascript; charset=utf-8",
  ".css": "text/css; charset=utf-8",
  ".json": "application/json; charset=utf-8",
  ".txt": "text/plain; charset=utf-8",
  ".png": "image/png",
  ".jpg": "image/jpeg",
  ".jpeg": "image/jpeg",
  ".gif": "image/gif",
  ".webp": "image/webp",
  ".svg": "image/svg+xml",
  ".ico": "image/x-icon",
  ".ttf": "font/ttf",
  ".otf": "font/otf",
  ".woff": "font/woff",
  ".woff2": "font/woff2",
  ".wasm": "application/wasm",
  ".mp3": "audio/mpeg",
  ".wav": "audio/wav",
  ".m4a": "audio/mp4",
  ".pdf": "application/pdf",
};

export async function serveFile(
  request: IncomingMessage,
  response: ServerResponse,
  path: string,
): Promise<void> {
  // A path that cannot be read is answered like one that does not exist, and so is a folder.
  const found: Stats | null = await stat(path).catch(() => null);
  if (!found?.isFile()) return answer(response, 404, "Not found");
  response.setHeader("Content-Type", contentType(path));
  response.setHeader("X-Content-Type-Options", "nosniff");
  // A caller that wants caching sets this header before the call.
  if (!response.hasHeader("Cache-Control")) response.setHeader("Cache-Control", "no-store");
  response.setHeader("Accept-Ranges", "bytes");
  const range = readRange(request.headers.range, found.size);
  if (range === "none") {
    response.setHeader("Content-Range", `bytes */${found.size}`);
    return answer(response, 416, "No such range");
  }
  // Both ends are inclusive. An empty file gives an end of -1, and so a length of 0.
  const { start, end } = range ?? { start: 0, end: found.size - 1 };
  response.statusCode = range ? 206 : 200;
  if (range) response.setHeader("Content-Range", `bytes ${start}-${end}/${found.size}`);
  response.setHeader("Content-Length", end - start + 1);
  // HEAD gets the same headers as GET, without a body. An empty file must end here, since
  // `createReadStream` accepts no negative end.
  if (request.method === "HEAD" || found.size === 0) {
    response.end();
    return;
  }
  // The client may close the connection at any time.
  await pipeline(createReadStream(path, { start, end }), response).catch(() => response.destroy());
}

export function contentType(path: string): string {
  return TYPES[extname(path).toLowerCase()] ?? "application/octet-stream";
}

export function answer(response: ServerResponse, status: number, text: string): void {
  response.statusCode = status;
  response.setHeader("Content-Type", "text/plain; charset=utf-8");
  response.end(text);
}

/**
 * Null means that the whole file is sent, which is also the result for several ranges in one
 * header; "none" leads to status 416.
 */
function readRange(header: string | undefined, size: number): { start: number; end: number } | "none" | null {
  const match = /^bytes=(\d*)-(\d*)$/.exec(header ?? "");
  if (!match || (!match[1] && !match[2])) return null;
  // Without a first number the second counts from the end: "bytes=-500" of 1200 bytes starts at
  // 700, and of 200 bytes at 0.
  const start = match[1] ? Number(match[1]) : Math.max(0, size - Number(match[2]));
  // An end past the file is cut: "bytes=0-499" of 200 bytes ends at 199.
  const end = match[1] && match[2] ? Math.min(Number(match[2]), size - 1) : size - 1;
  // "bytes=200-" of 200 bytes gives 200 and 199, so there is nothing to send. In an empty file
  // this is true of every range that gets here.
  return start > end ? "none" : { start, end };
}
