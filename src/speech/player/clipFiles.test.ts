/*
 * Runs `ClipFiles` against a local HTTP server that plays the part of a speech service. The server
 * answers with the voice and speed as text, so a clip's file shows which request made it, and
 * `asked` collects only the requests that got past the key check. The steps of the test depend on
 * their order: each builds on the cached files and the number of requests left by the one before.
 */
import { once } from "node:events";
import { createServer } from "node:http";
import { json } from "node:stream/consumers";
import { afterAll, expect, it, vi } from "vitest";
import { files } from "@/device/storage/files";
import { dig, textAt } from "@/kit/util/dig";
import { createBuiltinVoicePluginRecord, getBuiltinPluginDefinition } from "@/plugins/catalogue";
import { getVoicePlugin } from "@/plugins/registry";
import { deletePlugin, savePlugin } from "@/services/records/pluginRecords";
import { usePluginStore } from "@/stores/pluginStore";
import { useReaderStore } from "@/stores/readerStore";
import { ClipFiles } from "./clipFiles";

const engine = "openai-tts-voice-plugin";
const asked: string[] = [];
const service = createServer(async (request, response) => {
  const body = await json(request);
  if (request.headers.authorization !== "Bearer right") {
    response.writeHead(401, { "content-type": "application/json" });
    response.end(JSON.stringify({ error: { message: "Incorrect API key" } }));
    return;
  }
  asked.push(textAt(body, "input"));
  response.end(`${textAt(body, "voice")} at ${dig(body, "speed")}`);
}).listen(0, "127.0.0.1");
// `address()` has no port before the server listens, and `addService` needs the port.
await once(service, "listening");
afterAll(() => service.close());

async function addService(apiKey: string): Promise<void> {
  const config = { apiKey, baseUrl: `http://127.0.0.1:${dig(service.address(), "port")}` };
  const definition = getBuiltinPluginDefinition(engine);
  const voices = (await getVoicePlugin(engine)?.getTTSVoice(config)) ?? [];
  // The second call has to replace the record that holds the wrong key.
  await deletePlugin(engine);
  if (definition) await savePlugin(createBuiltinVoicePluginRecord(definition, config, voices), true);
  await usePluginStore.getState().fetchPlugins();
}

const node = { text: "Hello.", speechText: "Hello.", speechVoice: "nova", speechEngine: engine };

it("says what a service has against a key, and asks it once for a sentence, voice and speed", async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  await addService("wrong");
  await expect(new ClipFiles().make(node, true)).rejects.toThrow("Incorrect API key");

  await addService("right");
  const path = (await new ClipFiles().make(node, true)) ?? "";
  expect(await files.readText(path)).toBe("nova at 1");
  // A new instance has no index yet, so it can find this clip only by scanning the cache folder.
  const nextDay = new ClipFiles();
  expect(await nextDay.make(node, true)).toBe(path);
  expect(asked).toHaveLength(1);

  // The next three calls all miss the cache: the file is gone, then the voice differs, then the
  // speed. With the first request that makes four.
  await nextDay.discard(path);
  await nextDay.make(node, true);
  await nextDay.make({ ...node, speechVoice: "ash" }, true);
  useReaderStore.setState({ speechSpeed: 2 });
  expect(await files.readText((await nextDay.make(node, true)) ?? "")).toBe("nova at 2");
  expect(asked).toHaveLength(4);
});
