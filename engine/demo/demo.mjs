// The demonstration page: opens a file from disk in the engine, with the messages beside it.
//
//   npm run demo:engine [-- PORT]
//
// The engine is built anew whenever the page is loaded.

import { readFile } from "node:fs/promises";
import { createServer } from "node:http";
import { buildEngine } from "../build.mjs";

const types = { html: "text/html", js: "text/javascript" };

const server = createServer(async (request, response) => {
  const path = (request.url ?? "/").split("?")[0];
  try {
    const content = await answer(path);
    const type = types[path.split(".").pop()] ?? "text/html";
    response.writeHead(content ? 200 : 404, {
      "Content-Type": `${type}; charset=utf-8`,
      "Cache-Control": "no-store",
    });
    response.end(content);
  } catch (error) {
    response.writeHead(500, { "Content-Type": "text/plain" });
    response.end(String(error));
  }
});

async function answer(path) {
  if (path === "/") return readFile(new URL("demo.html", import.meta.url));
  const { script, pages } = await buildEngine({ minify: false });
  return path === "/engine.js" ? script : pages[path.slice(1)];
}

server.listen(Number(process.argv[2] ?? 3457), "127.0.0.1", () => {
  console.log(`Open http://127.0.0.1:${server.address().port}/`);
});
