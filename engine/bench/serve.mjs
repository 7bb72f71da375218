/*
 * Answers the benchmark pages' requests from a map in memory, on a free local port. For each
 * request, `serve` looks up the path without its query and passes the entry and the Range header
 * to `partOf`, which decides on status, headers and content. Text is sent whole; bytes can be sent
 * in part.
 */
import { createServer } from "node:http";

const types = {
  html: "text/html; charset=utf-8",
  js: "text/javascript; charset=utf-8",
  css: "text/css",
  wasm: "application/wasm",
};

/** The response for a resource, or for a byte range of it. */
export function partOf(whole, range) {
  if (whole === undefined) return { status: 404, headers: {}, content: undefined };
  if (typeof whole === "string") return { status: 200, headers: {}, content: whole };
  // A minus counts as a sign only right after "=". "bytes=0-99" gives 0 and 99, so 100 bytes;
  // "bytes=-500" of 2000 bytes gives -500, so the part starts at 1500.
  const [first, last = whole.length] = range?.match(/(?<==)-?\d+|\d+/g)?.map(Number) ?? [];
  const start = first < 0 ? Math.max(0, whole.length + first) : first;
  const content = start === undefined ? whole : whole.subarray(start, last + 1);
  const headers = { "Accept-Ranges": "bytes", "Content-Length": content.length, "Cache-Control": "no-store" };
  if (start === undefined) return { status: 200, headers, content };
  const sent = `bytes ${start}-${start + content.length - 1}/${whole.length}`;
  return { status: content.length ? 206 : 416, headers: { ...headers, "Content-Range": sent }, content };
}

/** Serves files from a map by their paths. The map may change while the server is running. */
export async function serve(files) {
  const server = createServer((request, response) => {
    const path = (request.url ?? "").split("?")[0];
    const type = types[path.split(".").pop().replace("mjs", "js")];
    const { status, headers, content } = partOf(files.get(path), request.headers.range);
    response.writeHead(status, { ...headers, ...(type && { "Content-Type": type }) });
    response.end(content);
  });
  await new Promise((resolve) => server.listen(0, "127.0.0.1", resolve));
  return { address: `http://127.0.0.1:${server.address().port}`, close: () => server.close() };
}
