import { expect, it, vi } from "vitest";
import { ConfigService } from "@/kit/settings/configService";
import { useManagerStore } from "@/stores/managerStore";
import { useReaderStore } from "@/stores/readerStore";
import { storeRoleVoice } from "../voices/roles";
import { OFFICIAL_ENGINE } from "./clipList";
import { makeSpeechNodes } from "./speechNodes";

vi.mock("@/services/account/readerApi", () => ({
  // A sentence's first word is its role.
  getSplitSentence: async (texts: { text: string }[]) => {
    const sentences = texts.map(({ text }) => ({ text, role: text.split(" ")[0] }));
    return texts[0]?.text === "unanswered" ? { code: 500 } : { code: 200, data: { sentences } };
  },
}));

const parts = ["male a", "female b", "child c", "ghost d"];

it.each([
  ["each role, or else the narrator", parts, "af_sky", "no", "am_adam af_sky af_sky af_sky"],
  ["the one voice without a narrator", parts, "unknown", "no", "own own own own"],
  ["the one voice while AI is switched off", parts, "af_sky", "yes", "own own own own"],
  ["the one voice when the analysis fails", ["unanswered"], "af_sky", "no", "own"],
  ["roles up to 50,000 characters", ["x".repeat(50_000)], "af_sky", "no", "af_sky"],
  ["the one voice beyond", ["x".repeat(50_001)], "af_sky", "no", "own"],
])("a book with roles is read by %s", async (_, sentences, narrator, isDisableAI, voices) => {
  ConfigService.setListConfig("7", "multiRoleVoiceBooks");
  ConfigService.setReaderConfig("isDisableAI", isDisableAI);
  storeRoleVoice("Narrator", narrator, OFFICIAL_ENGINE);
  storeRoleVoice("Male", "am_adam", OFFICIAL_ENGINE);
  storeRoleVoice("Child", "gone", OFFICIAL_ENGINE);
  useManagerStore.setState({ isAuthed: true });
  useReaderStore.setState({ speechVoice: "own", speechEngine: "system" });
  const nodes = await makeSpeechNodes({ index: 0, blocks: [sentences] }, "7");
  expect(nodes.map(({ speechVoice }) => speechVoice).join(" ")).toBe(voices);
});
