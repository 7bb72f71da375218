// A fake OpenAI-compatible service that streams the answers set by a test.

import { once } from "node:events";
import { createServer, type ServerResponse } from "node:http";
import { json } from "node:stream/consumers";
import { portOf } from "../../host/listen";

export const eventOf = (content: string) =>
  `data: ${JSON.stringify({ choices: [{ delta: { content } }] })}\n\n`;

export async function startLanguageModel() {
  const model = {
    /** The chunks of the next answers. At null the connection is closed. */
    pieces: [] as (string | null)[],
    /** Replies instead of `pieces`. Receives the request's body as JSON text. */
    respond: null as ((response: ServerResponse, asked: string) => unknown) | null,
    asked: [] as { key?: string; body: unknown }[],
    /** The account server's settings for this service. */
    settings: { url: "", model: "small", key: "model key" },
    stop() {
      server.close().closeAllConnections();
    },
  };
  const server = createServer(async (request, response) => {
    const body = await json(request);
    model.asked.push({ key: request.headers.authorization, body });
    if (model.respond) return void model.respond(response, JSON.stringify(body));
    response.writeHead(request.url === "/v1/chat/completions" ? 200 : 404, {
      "content-type": "text/event-stream",
    });
    for (const content of model.pieces) {
      if (content === null) return void response.socket?.end();
      response.write(eventOf(content));
    }
    response.end("data: [DONE]\n\n");
  });
  await once(server.listen(0, "127.0.0.1"), "listening");
  model.settings.url = `http://127.0.0.1:${portOf(server)}/v1`;
  return model;
}
