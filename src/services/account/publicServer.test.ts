/*
 * Runs the public server's requests against a real HTTP server on this machine. Each test sets
 * `answer` to decide the reply, while the server notes every request in `seen` before it answers.
 * The modules under test are imported inside the tests, after the address of the new server is in
 * the environment.
 */
import { createServer, type RequestListener, type Server } from "node:http";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { listen, portOf } from "../../../host/listen";

let server: Server;
let answer: RequestListener;
const seen: string[] = [];

beforeEach(async () => {
  server = createServer(async (request, response) => {
    let body = "";
    for await (const part of request) body += part;
    seen.push(`${request.method} ${request.url} ${body}`.trim());
    answer(request, response);
  });
  await listen(server, 0, "127.0.0.1");
  vi.stubEnv("EXPO_PUBLIC_API_URL", `http://127.0.0.1:${portOf(server)}`);
  // Without this, a later test would get the modules cached by an earlier one, which may still
  // hold the address of a closed server.
  vi.resetModules();
});
afterEach(() => {
  server.close();
  vi.unstubAllEnvs();
});

it("asks for the newest version and reports an answer", async () => {
  const { getStableUpdateInfo, llmReport } = await import("./publicServer");
  answer = (_request, response) => response.end('{"log":{"version":"3.0.0"}}');
  expect(await getStableUpdateInfo()).toEqual({ log: { version: "3.0.0" } });
  await llmReport({ answer: "a", question: "q", reason: "Other", user_id: "1" });
  // Both requests arrive here, although one address comes from getPublicUrl and the other from
  // buildSettings. A GET has no body, and trim removes the space left for it.
  expect(seen).toEqual([
    "GET /api/update_mobile_stable?name=en-US&version=2.4.8&platform=android",
    'POST /api/llm_report {"answer":"a","question":"q","reason":"Other","user_id":"1"}',
  ]);
});

it("fails when the server refuses, and such a failure is no crash", async () => {
  const { getUpdateInfo } = await import("./publicServer");
  const { beforeSend } = await import("../app/crashReport");
  const event = { time: "", version: "", platform: "", name: "", message: "", stack: "" };
  answer = (_request, response) => response.writeHead(503).end("{}");
  const refusal: unknown = await getUpdateInfo().catch((error) => error);
  expect(String(refusal)).toContain("503");
  server.close();
  // Ends connections that were kept open too, so that the next request gets no answer at all
  // rather than a 503.
  server.closeAllConnections();
  const silence: unknown = await getUpdateInfo().catch((error) => error);
  expect(silence).toBeInstanceOf(Error);
  // Null means that the event is dropped: a refusal, a silent server and a missing network are not
  // reported.
  for (const originalException of [refusal, silence, new Error("No network connection")]) {
    expect(beforeSend(event, { originalException })).toBeNull();
  }
  // Other errors pass, and so do values that are no Error, even with the text "Network Error";
  // toBe asks for the very same event object.
  for (const originalException of [new TypeError("x is undefined"), "Network Error", null]) {
    expect(beforeSend(event, { originalException })).toBe(event);
  }
});
