/*
 * Checks how `request` on a phone reads a reply's body to its end, or gives it up. The system's
 * `fetch` is replaced by one that answers with the headers and the stream in `server`, which a
 * test sets before its request.
 */
import { expect, it, vi } from "vitest";

/**
 * Hoisted because `vi.mock` is moved above the imports. The mock keeps this one object, so tests
 * change its fields.
 */
const server = vi.hoisted(() => ({ headers: {}, body: new ReadableStream<Uint8Array>() }));
vi.mock("expo/fetch", () => ({
  fetch: async (url: string) => ({
    status: 200,
    url,
    headers: new Headers(server.headers),
    body: server.body,
  }),
}));
vi.mock("expo-file-system", () => ({}));
vi.mock("../storage/addresses.native", () => ({}));
vi.mock("../storage/fileBytes.native", () => ({}));
vi.mock("../storage/wholeFiles.native", () => ({}));
vi.mock("./localNetwork.native", () => ({ askingForNetwork: (ask: () => unknown) => ask() }));

import { request } from "./http.native";

/**
 * Sends "Über", which is 5 bytes in UTF-8 since "Ü" takes two, and then lets `end` close or break
 * the stream.
 */
const begun = (headers: object, end: (controller: ReadableStreamDefaultController) => void) => {
  const start = (controller: ReadableStreamDefaultController) => {
    controller.enqueue(new TextEncoder().encode("Über"));
    end(controller);
  };
  Object.assign(server, { headers, body: new ReadableStream({ start }) });
  return request({ url: "http://drive.example/config.json" });
};
const ended = (controller: ReadableStreamDefaultController) => controller.close();
const broken = (controller: ReadableStreamDefaultController) => controller.error(new Error("reset"));

it("reads a whole reply, also one that was packed on its way", async () => {
  expect(await (await begun({ "content-length": "5" }, ended)).text()).toBe("Über");
  // The length counts the 3 packed bytes, while 5 unpacked ones arrive: this difference must not
  // count as a broken reply.
  const packed = { "content-length": "3", "content-encoding": "gzip" };
  expect(await (await begun(packed, ended)).text()).toBe("Über");
});

it("fails for a reply that breaks off, however the system ends it", async () => {
  const failure = { code: "unreachable" };
  // The stream closes as if all were well, but only 5 of 9 bytes came.
  await expect((await begun({ "content-length": "9" }, ended)).text()).rejects.toMatchObject(failure);
  await expect((await begun({}, broken)).json()).rejects.toMatchObject(failure);
});

it("gives up a reply that would fill the memory", async () => {
  const cancel = vi.fn();
  // Adds 1 MiB whenever more is wanted and never closes, so only the reader's own limit can end
  // it.
  const pull = (controller: ReadableStreamDefaultController) => controller.enqueue(new Uint8Array(1 << 20));
  Object.assign(server, { headers: {}, body: new ReadableStream({ pull, cancel }) });
  const reply = await request({ url: "http://drive.example/config.json" });
  await expect(reply.bytes()).rejects.toMatchObject({ code: "tooLarge" });
  expect(cancel).toHaveBeenCalled();
});

it("ends with the request's signal when the connection is gone without a word", async () => {
  const stop = new AbortController();
  // A stream without a source neither delivers nor ends.
  Object.assign(server, { headers: {}, body: new ReadableStream() });
  const reply = await request({ url: "http://drive.example/config.json", signal: stop.signal });
  // The timer fires after `text()` has been called below, so the abort meets a read that is
  // already waiting.
  setTimeout(() => stop.abort());
  await expect(reply.text()).rejects.toMatchObject({ name: "AbortError" });
});
