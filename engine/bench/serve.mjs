import { createServer } from "node:http";

const types = {
  html: "text/html; charset=utf-8",
  js: "text/javascript; charset=utf-8",
  wasm: "application/wasm",
};

/** Serves a map of contents by their paths, which may change meanwhile. */
export async function serve(files) {
  const server = createServer((request, response) => {
    const path = (request.url ?? "").split("?")[0];
    const type = types[path.split(".").pop().replace("mjs", "js")];
    response.writeHead(files.has(path) ? 200 : 404, type ? { "Content-Type": type } : {});
    response.end(files.get(path));
  });
  await new Promise((resolve) => server.listen(0, "127.0.0.1", resolve));
  return { address: `http://127.0.0.1:${server.address().port}`, close: () => server.close() };
}
