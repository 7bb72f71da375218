/*
 * Runs `makeSpeechNodes` on one chapter with the server's voice list and role analysis mocked, and
 * compares the voice of each resulting sentence with an expected string. Each case stores its own
 * role voices and AI setting first, because these live in shared stores.
 */
import { expect, it, vi } from "vitest";
import { ConfigService } from "@/kit/settings/configService";
import { useManagerStore } from "@/stores/managerStore";
import { useReaderStore } from "@/stores/readerStore";
import { type Role, roles, storeRoleVoice } from "../voices/roles";
import { OFFICIAL_ENGINE } from "./clipList";
import { makeSpeechNodes, RoleAnalysis } from "./speechNodes";

const voiceOf = (locale: string, gender: string) => ({
  name: `${gender}-${locale}`,
  displayName: locale,
  locale,
  gender,
});

// Vitest hoists this call above the imports. `voiceOf` can still be used, since it is read only
// when a test requests the voices.
vi.mock("@/services/account/readerApi", () => ({
  getServerVoices: async () => ({
    code: 200,
    data: { voices: ["de", "en"].flatMap((locale) => ["female", "male"].map((sex) => voiceOf(locale, sex))) },
  }),
  // A sentence's first word is its role.
  getSplitSentence: async (texts: { text: string }[]) => {
    const sentences = texts.map(({ text }) => ({ text, role: text.split(" ")[0] }));
    return texts[0]?.text === "unanswered" ? { code: 500 } : { code: 200, data: { sentences } };
  },
}));

/**
 * No `Role` matches "ghost", so the last sentence shows who reads an unknown role: the narrator.
 */
const parts = ["male a", "female b", "child c", "ghost d"];

/**
 * None of these names is in the mocked list, yet the first two are kept, while "gone" is replaced
 * by `female-en^`.
 */
const chosen: Partial<Record<Role, string>> = { Narrator: "af_sky", Male: "am_adam", Child: "gone" };

it.each<[string, string[], Partial<Record<Role, string>>, string, string]>([
  ["each role, chosen from former voices or not", parts, chosen, "no", "am_adam female-en female-en^ af_sky"],
  [
    "four voices from the start",
    parts,
    { Narrator: "male-de" },
    "no",
    "male-de^ female-de female-de^ male-de",
  ],
  ["the one voice without a narrator", parts, { Narrator: "unknown" }, "no", "own own own own"],
  ["the one voice while AI is switched off", parts, chosen, "yes", "own own own own"],
  ["the one voice when the analysis fails", ["unanswered"], chosen, "no", "own"],
  ["roles up to 50,000 characters", ["x".repeat(50_000)], chosen, "no", "af_sky"],
  ["the one voice beyond", ["x".repeat(50_001)], chosen, "no", "own"],
])("a book with roles is read by %s", async (_, sentences, voices, isDisableAI, heard) => {
  ConfigService.setListConfig("7", "multiRoleVoiceBooks");
  ConfigService.setReaderConfig("isDisableAI", isDisableAI);
  // Writes an empty string for roles the case leaves out, so that no choice survives from the case
  // before.
  for (const role of roles) storeRoleVoice(role, voices[role] ?? "", OFFICIAL_ENGINE);
  useManagerStore.setState({ isAuthed: true });
  useReaderStore.setState({ speechVoice: "own", speechEngine: "system", speechLanguage: "en" });
  const nodes = await makeSpeechNodes(
    { index: 0, blocks: [sentences] },
    "7",
    new RoleAnalysis(new AbortController().signal),
  );
  // A caret marks a changed pitch, which tells apart two roles that share a voice, as in
  // `male-de^` and `male-de`.
  const speakers = nodes.map(
    ({ speechVoice, speechPitch = 1 }) => speechVoice + (speechPitch === 1 ? "" : "^"),
  );
  expect(speakers.join(" ")).toBe(heard);
});
