import { expect, it } from "vitest";
import { isLocalAddress, urlBelow } from "./serverAddress";

const speech = "/v1/audio/speech";
const chats = "/chat/completions";

it.each([
  ["localhost:8880/v1", speech, "", "http://localhost:8880/v1/audio/speech"],
  [" api.openai.com/ ", speech, "", "https://api.openai.com/v1/audio/speech"],
  ["https://a.b/openai", speech, "", "https://a.b/openai/v1/audio/speech"],
  ["https://a.b/v1/audio/speech/", speech, "", "https://a.b/v1/audio/speech"],
  ["http://nas:5000", "/translate", "", "http://nas:5000/translate"],
  ["http://translate/", "/translate", "", "http://translate/translate"],
  ["https://a.b/libre", "/translate", "", "https://a.b/libre/translate"],
  ["192.168.1.5:1234", chats, "/v1", "http://192.168.1.5:1234/v1/chat/completions"],
  ["https://a.b/v2/", chats, "/v1", "https://a.b/v2/chat/completions"],
  ["https://a.b/v1/chat/completions", chats, "/v1", "https://a.b/v1/chat/completions"],
  ["https://a.b/v1/chat/completions", "/models", "/v1", "https://a.b/v1/models"],
  [
    "https://a.b/x/chat/completions?api-version=1",
    chats,
    "/v1",
    "https://a.b/x/chat/completions?api-version=1",
  ],
  ["https://a.b", "", "/language/translate", "https://a.b/language/translate"],
  ["https://a.b/mine", "", "/language/translate", "https://a.b/mine"],
])("takes %j with %j and %j for %s", (typed, path, home, url) => {
  expect(urlBelow(typed, path, home)).toBe(url);
});

it.each([
  ["192.168.1.20:11434", true],
  ["http://[::1]:80/v1", true],
  ["my-nas.local/v1", true],
  ["books.fritz.box:8080", true],
  ["100.101.102.103:11434", true],
  ["100.20.1.1", false],
  ["api.openai.com/v1", false],
  ["https://localhost.example/v1", false],
  ["", false],
])("knows whether %j is in the own network: %s", (address, isLocal) => {
  expect(isLocalAddress(address)).toBe(isLocal);
});
