import { expect, it } from "vitest";
import { speech } from "@/device/sound/speech";
import { files } from "@/device/storage/files";
import { programOf } from "../../../scripts/debianPackages.mjs";
import { deviceVoices, serverVoices, sortLanguageList } from "./voiceLists";

it("offers each voice of the server once, those of the device's language first", async () => {
  const voices = await serverVoices();
  expect(new Set(voices.map(({ identifier }) => identifier)).size).toBe(54 + 559);
  expect(voices).toContainEqual(
    expect.objectContaining({ name: "Xiaobei 辽宁", gender: "female", family: "Kokoro" }),
  );
  const languages = sortLanguageList(voices, "en");
  expect(languages.slice(0, 2)).toEqual(["en-US", "en-GB"]);
  expect(languages.find((language) => !language.startsWith("en"))).toBe("af-ZA");
});

it.skipIf(!programOf("espeak"))(
  "has the device speak to a file, also a text that looks like options",
  async () => {
    const voice = (await deviceVoices()).find(({ language }) => language === "en-US");
    const order = {
      text: "--help me, [[please",
      voiceId: voice?.identifier ?? "none",
      language: "en-US",
      pitch: 1,
    };
    const sizeAt = async (rate: number) =>
      (await files.info((await speech.synthesizeSpeech({ ...order, rate })).filePath)).size;
    const [normal, fast] = [await sizeAt(1), await sizeAt(3)];
    expect(fast).toBeGreaterThan(2_000);
    expect(normal).toBeGreaterThan(2 * fast);
    await expect(
      speech.synthesizeSpeech({ ...order, voiceId: "espeak:../x", rate: 1 }),
    ).rejects.toMatchObject({ code: "missing" });
  },
);
